#include "base/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace base {

namespace {

class OpenFile {
public:
    const int number;

    OpenFile(const Path& path, int flags, mode_t mode = 0) : number(open(path.c_str(), flags | O_CLOEXEC, mode)) {}
    ~OpenFile()
    {
        if (number >= 0) ::close(number);
    }
    OpenFile(const OpenFile&) = delete;
};

}

static bool write_all(int file, std::span<const std::byte> content)
{
    while (!content.empty()) {
        const ssize_t written = write(file, content.data(), content.size());
        if (written < 0 && errno == EINTR) continue;
        if (written <= 0) return false;
        content = content.subspan(std::size_t(written));
    }
    return true;
}

static bool write_to_disk(const Path& path, std::span<const std::byte> content, mode_t mode)
{
    const OpenFile file(path, O_WRONLY | O_CREAT | O_TRUNC, mode);
    return file.number >= 0 && write_all(file.number, content) && fsync(file.number) == 0;
}

// A rename is on the disk only when its folder is.
static void flush_folder(const Path& folder)
{
    const OpenFile file(folder.empty() ? Path(".") : folder, O_RDONLY | O_DIRECTORY);
    if (file.number >= 0) fsync(file.number);
}

static bool keep_backup(const Path& path)
{
    std::error_code error, ignored;
    const Path copy = with_suffix(path, ".bak.temp");
    std::filesystem::copy_file(path, copy, std::filesystem::copy_options::overwrite_existing, error);
    if (!error) std::filesystem::rename(copy, with_suffix(path, ".bak"), error);
    if (error) std::filesystem::remove(copy, ignored);
    return !error;
}

bool write_file_safely(const Path& path, std::span<const std::byte> content)
{
    std::error_code error;
    const Path target = std::filesystem::exists(path, error) ? std::filesystem::canonical(path, error) : path;
    if (error) return false;

    struct stat status {};
    const bool exists = stat(target.c_str(), &status) == 0;
    const Path fresh = with_suffix(target, ".temp");
    const bool is_ready =
        write_to_disk(fresh, content, exists ? status.st_mode & 0777 : 0644) && (!exists || keep_backup(target));
    if (is_ready) std::filesystem::rename(fresh, target, error);
    if (!is_ready || error) {
        std::filesystem::remove(fresh, error);
        return false;
    }
    flush_folder(target.parent_path());
    return true;
}

bool write_file_safely(const Path& path, std::string_view content)
{
    return write_file_safely(path, std::as_bytes(std::span(content)));
}

std::optional<std::string> read_file(const Path& path)
{
    const OpenFile file(path, O_RDONLY);
    struct stat status {};
    if (file.number < 0 || fstat(file.number, &status) != 0) return {};

    // One byte more than it should have: the end is seen without another round.
    std::string content(std::size_t(status.st_size) + 1, 0);
    for (std::size_t size = 0;;) {
        const ssize_t count = read(file.number, &content[size], content.size() - size);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return {};
        size += std::size_t(count);
        if (count == 0) return content.resize(size), content;
        if (size == content.size()) content.resize(2 * size);
    }
}

std::optional<std::string> read_document(const Path& path, const std::function<bool(const std::string&)>& is_sound)
{
    for (const Path& candidate : {path, with_suffix(path, ".bak")}) {
        std::optional<std::string> content = read_file(candidate);
        if (content && is_sound(*content)) return content;
    }
    return {};
}

Path with_suffix(const Path& path, std::string_view suffix)
{
    Path result = path;
    result += suffix;
    return result;
}

bool is_plain_name(std::string_view name)
{
    return !name.empty() && name != "." && name != ".." && name.find_first_of(std::string_view("/\\\0", 3)) == name.npos;
}

}
