#include "base/files.h"

#include <mutex>
#include <shared_mutex>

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

static std::error_code last_error() { return {errno, std::generic_category()}; }

static std::error_code write_to_disk(const Path& path, std::span<const std::byte> content, mode_t mode)
{
    const OpenFile file(path, O_WRONLY | O_CREAT | O_TRUNC, mode);
    if (file.number < 0) return last_error();
    while (!content.empty()) {
        const ssize_t written = write(file.number, content.data(), content.size());
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) return last_error();
        if (written == 0) return std::make_error_code(std::errc::io_error);
        content = content.subspan(std::size_t(written));
    }
    return fsync(file.number) == 0 ? std::error_code() : last_error();
}

// A rename is on the disk only when its folder is.
static void flush_folder(const Path& folder)
{
    const OpenFile file(folder.empty() ? Path(".") : folder, O_RDONLY | O_DIRECTORY);
    if (file.number >= 0) fsync(file.number);
}

// std::filesystem::copy_file would fail on drives where the player may write, but not change permissions.
static std::error_code keep_backup(const Path& path, mode_t mode)
{
    std::error_code error, ignored;
    const Path backup = backup_of(path), copy = with_suffix(backup, ".temp");
    if (const auto content = read_file(path, error)) error = write_to_disk(copy, std::as_bytes(std::span(*content)), mode);
    if (!error) std::filesystem::rename(copy, backup, error);
    if (error) std::filesystem::remove(copy, ignored);
    return error;
}

static std::shared_timed_mutex& being_written = *new std::shared_timed_mutex;  // by as many threads as like

bool finish_writing(std::chrono::steady_clock::time_point end) { return std::unique_lock(being_written, end).owns_lock(); }

Outcome write_file_safely(const Path& path, std::span<const std::byte> content)
{
    const std::shared_lock lock(being_written);
    const Path target = follow_links(path), fresh = with_suffix(target, ".temp");
    struct stat status{};
    const bool exists = stat(target.c_str(), &status) == 0;
    if (!exists && errno != ENOENT) return {last_error()};

    const mode_t mode = exists ? status.st_mode & 0777 : 0644;
    std::error_code error = write_to_disk(fresh, content, mode), ignored;
    if (!error && exists) error = keep_backup(target, mode);
    if (!error) std::filesystem::rename(fresh, target, error);
    if (error) std::filesystem::remove(fresh, ignored);
    else flush_folder(target.parent_path());
    return {error};
}

Outcome write_file_safely(const Path& path, std::string_view content)
{
    return write_file_safely(path, std::as_bytes(std::span(content)));
}

std::optional<std::string> read_file(const Path& path)
{
    std::error_code ignored;
    return read_file(path, ignored);
}

std::optional<std::string> read_file(const Path& path, std::error_code& error)
{
    error.clear();
    const OpenFile file(path, O_RDONLY);
    struct stat status{};
    if (file.number < 0 || fstat(file.number, &status) != 0) return error = last_error(), std::nullopt;

    // One byte more than it should have: the end is seen without another round.
    std::string content(std::size_t(status.st_size) + 1, 0);
    for (std::size_t size = 0;;) {
        const ssize_t count = read(file.number, &content[size], content.size() - size);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return error = last_error(), std::nullopt;
        size += std::size_t(count);
        if (count == 0) return content.resize(size), content;
        if (size == content.size()) content.resize(2 * size);
    }
}

std::optional<std::string> read_document(const Path& path, const std::function<bool(const std::string&)>& is_sound)
{
    for (const Path& candidate : {path, backup_of(path)}) {
        std::optional<std::string> content = read_file(candidate);
        if (content && is_sound(*content)) return content;
    }
    return {};
}

Path follow_links(Path path)
{
    constexpr int most_links = 40;  // as many as the system follows; it refuses what is still a link then
    for (int i = 0; i < most_links; ++i) {
        std::error_code is_no_link;
        const Path target = std::filesystem::read_symlink(path, is_no_link);
        if (is_no_link) break;
        path = path.parent_path() / target;
    }
    return path;
}

Path backup_of(const Path& path) { return with_suffix(follow_links(path), ".bak"); }

Path put_aside(const Path& path)
{
    std::error_code error;
    const Path damaged = follow_links(path);
    Path place = with_suffix(damaged, ".damaged");
    for (int i = 2; std::filesystem::exists(place, error); ++i) place = with_suffix(damaged, ".damaged" + std::to_string(i));
    std::filesystem::rename(damaged, place, error);
    return error ? damaged : place;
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
