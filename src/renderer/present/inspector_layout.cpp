#include "renderer/present/inspector_layout.h"

#include "base/folders.h"

namespace Vantor {

std::optional<base::Path> inspectorLayoutPath()
{
    const base::Path folder = base::shared_data_folder() / "vantor";
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (!std::filesystem::is_directory(folder, error)) return {};
    return folder / "vantor-imgui.ini";
}

}
