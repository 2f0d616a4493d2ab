#include "ui/layout/assets.h"

#include "base/folders.h"

namespace zarnui {

base::Path get_asset_path(std::string_view name)
{
    const base::Path near = base::Path("assets") / name;
    std::error_code ignored;
    return std::filesystem::exists(near, ignored) ? near : base::program_folder() / near;
}

}
