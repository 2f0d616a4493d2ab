#include "base/mapped_file.h"

#include "base/log.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace base {

// The steps have the same names on every system, so that the reports of players read alike.
static Outcome failure(const std::string& step, int error)
{
    log("%s failed with error %d.", step.c_str(), error);
    return {{error, std::generic_category()}};
}

MappedFile::~MappedFile()
{
    if (!view.empty()) munmap(const_cast<std::byte*>(view.data()), view.size());
}

Outcome MappedFile::open(const Path& path)
{
    // Opening a named pipe would wait for its writer.
    const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (const int error = errno; file < 0) return failure("CreateFileW for " + path.string(), error);
    const Outcome outcome = map(file);
    close(file);
    return outcome;
}

Outcome MappedFile::map(int file)
{
    struct stat status {};
    if (fstat(file, &status) != 0) return failure("GetFileSizeEx", errno);
    if (!S_ISREG(status.st_mode) || status.st_size == 0) return failure("CreateFileMappingW", EINVAL);
    const auto size = std::size_t(status.st_size);
    const void* start = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0);
    if (start == MAP_FAILED) return failure("MapViewOfFile", errno);
    view = {static_cast<const std::byte*>(start), size};
    return {};
}

}
