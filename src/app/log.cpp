#include "app/log.h"

#include "base/log.h"

#include <cstdio>
#include <ctime>

#include <sys/stat.h>

namespace dravik {

static bool leads_nowhere(int file)
{
    struct stat status{}, null_device{};
    if (fstat(file, &status) != 0) return true;
    return stat("/dev/null", &null_device) == 0 && status.st_rdev == null_device.st_rdev && S_ISCHR(status.st_mode);
}

void open_log_file(const base::Path& folder, const std::string& first_line)
{
    if (!leads_nowhere(fileno(stderr))) return;
    std::error_code error;
    const base::Path log = folder / "dravik.log";
    std::filesystem::create_directories(folder, error);
    std::filesystem::rename(log, folder / "dravik.old.log", error);
    for (std::FILE* const stream : {stdout, stderr}) {
        if (!std::freopen(log.c_str(), "a", stream)) return;
        std::setvbuf(stream, nullptr, _IONBF, 0);
    }
    char start[32];
    const std::time_t now = std::time(nullptr);
    std::strftime(start, sizeof start, "%Y-%m-%d %H:%M:%S", std::localtime(&now));
    base::log("%s, started %s", first_line.c_str(), start);
}

}
