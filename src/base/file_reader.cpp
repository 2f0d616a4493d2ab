#include "base/file_reader.h"

#include "base/log.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace base {

// The steps have the same names on every system, so that the reports of players read alike.
static Outcome failure(const std::string& step, int error)
{
    log_once(step + " failed with error " + std::to_string(error) + ".");  // some try again every second
    return {{error, std::generic_category()}};
}

FileReader::~FileReader()
{
    if (file >= 0) close(file);
}

Outcome FileReader::open(const Path& path)
{
    // Opening a named pipe would wait for its writer.
    file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (const int error = errno; file < 0) return failure("CreateFileW for " + path.string(), error);
    struct stat status{};
    if (fstat(file, &status) != 0) return failure("GetFileSizeEx", errno);
    if (!S_ISREG(status.st_mode)) return failure("GetFileSizeEx", EINVAL);
    length = std::uint64_t(status.st_size);
    return {};
}

std::vector<std::byte> FileReader::read(std::uint64_t offset, std::uint64_t count) const
{
    offset = std::min(offset, length);
    count = std::min(count, length - offset);
    if (file < 0) return {content.begin() + std::ptrdiff_t(offset), content.begin() + std::ptrdiff_t(offset + count)};
    std::vector<std::byte> bytes(count);
    std::size_t done = 0;
    while (done < bytes.size()) {
        const ssize_t more = pread(file, bytes.data() + done, bytes.size() - done, off_t(offset + done));
        if (more < 0 && errno == EINTR) continue;
        if (more <= 0) break;
        done += std::size_t(more);
    }
    bytes.resize(done);
    return bytes;
}

}
