#pragma once

#include "base/files.h"

namespace Vantor {

// What the inspector keeps. Its folder is made when it is missing; nothing when that can't be done.
std::optional<base::Path> findInspectorFile(std::string_view name);

}
