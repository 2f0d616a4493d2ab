// Where the renderer's inspector keeps the places of its windows.
#pragma once

#include "base/files.h"

namespace Vantor {

// Its folder is made when it is missing. Nothing when that can't be done.
std::optional<base::Path> inspectorLayoutPath();

}
