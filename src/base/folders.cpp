#include "base/folders.h"

#include <cerrno>
#include <cstdlib>
#include <sstream>

#include <fcntl.h>
#include <unistd.h>

namespace base {

static Path home_folder()
{
    const char* const home = std::getenv("HOME");
    return home ? home : "";
}

// The desktop's folders count only as absolute paths.
static Path folder_from(const char* variable, const char* in_home)
{
    const char* const folder = std::getenv(variable);
    return folder && Path(folder).is_absolute() ? folder : home_folder() / in_home;
}

Path shared_data_folder() { return folder_from("XDG_DATA_HOME", ".local/share"); }

Path default_data_folder()
{
    if (std::filesystem::exists("portable.txt")) return std::filesystem::current_path();
    return shared_data_folder() / "DravikZarned";
}

bool claim_folder(const Path& folder)
{
    std::error_code ignored;
    std::filesystem::create_directories(folder, ignored);
    const Path lock = folder / "lock";
    int file = open(lock.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666);  // for all who can write the saves
    struct flock whole{};
    whole.l_type = F_WRLCK;
    if (file < 0 && access(folder.c_str(), W_OK) == 0) {  // somebody else's, which only he may write
        file = open(lock.c_str(), O_RDONLY | O_CLOEXEC);
        whole.l_type = F_RDLCK;
    }
    // Other failures mean that the PC has no locks there, or that nothing can be saved anyway.
    return file < 0 || fcntl(file, F_SETLK, &whole) == 0 || (errno != EACCES && errno != EAGAIN);
}

Path program_folder()
{
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/exe", error).parent_path();
}

Path program_file(const Path& name)
{
    std::error_code ignored;
    return std::filesystem::exists(name, ignored) ? name : program_folder() / name;
}

std::optional<Path> user_folder(std::string_view kind)
{
    constexpr const char* without_list = "XDG_DOWNLOAD_DIR=\"$HOME/Downloads\"\nXDG_DESKTOP_DIR=\"$HOME/Desktop\"\n"
                                         "XDG_DOCUMENTS_DIR=\"$HOME/Documents\"\n";  // as plain desktops have them
    const std::string start = "XDG_" + std::string(kind) + "_DIR=\"";
    std::istringstream lines(read_file(folder_from("XDG_CONFIG_HOME", ".config") / "user-dirs.dirs").value_or(without_list));
    for (std::string line; std::getline(lines, line);) {
        if (!line.starts_with(start)) continue;
        const std::string folder = line.substr(start.size(), line.rfind('"') - start.size());
        if (!folder.starts_with("$HOME")) return folder;
        // A folder that the player does without is given as the home folder itself.
        if (folder.size() > std::size("$HOME/") - 1) return home_folder() / folder.substr(std::size("$HOME/") - 1);
    }
    return {};
}

}
