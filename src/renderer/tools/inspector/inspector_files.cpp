/*
 * Builds a file's path in the shared data folder, judging by whether the folder exists afterwards,
 * not by create_directories' error.
 */
#include "renderer/tools/inspector/inspector_files.h"

#include "base/folders.h"

namespace Vantor {

std::optional<base::Path> findInspectorFile(std::string_view name)
{
    const base::Path folder = base::shared_data_folder() / "vantor";
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (!std::filesystem::is_directory(folder, error)) return {};
    return folder / name;
}

}
