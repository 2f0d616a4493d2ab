#include "ui/layout/assets.h"

#include "base/folders.h"

namespace zarnui {

base::Path get_asset_path(std::string_view name) { return base::program_file(base::Path("assets") / name); }

}
