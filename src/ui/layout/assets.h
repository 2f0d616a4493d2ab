// Where the fonts, icons and styles of the interface lie.
#pragma once

#include "base/files.h"

namespace zarnui {

// Each file is looked for in "assets" of the working folder, and then in that beside the program.
base::Path get_asset_path(std::string_view name);

}
