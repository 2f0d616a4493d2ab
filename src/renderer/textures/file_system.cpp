#include "renderer/textures/file_system.h"

#include "base/log.h"
#include "base/zip.h"

#include <algorithm>
#include <fstream>
#include <strings.h>
#include <unordered_map>

namespace Vantor {

namespace fs = std::filesystem;

// The path is judged as it is written, so links that the player has placed in a folder still work.
static bool staysInside(const std::string& path)
{
    const fs::path steps(path);
    return steps.is_relative() && path.find('\0') == path.npos && std::ranges::find(steps, "..") == steps.end();
}

// Links to folders are not followed: they may lead in a circle.
static void forEachFile(const fs::path& folder, const std::function<void(const fs::path&)>& visit)
{
    std::error_code error, ignored;
    fs::recursive_directory_iterator entry(folder, fs::directory_options::skip_permission_denied, error);
    for (; !error && entry != end(entry); entry.increment(error))
        if (entry->is_regular_file(ignored)) visit(entry->path());
}

static u64 stampOfFile(const fs::path& file)
{
    std::error_code ignored;
    const auto time = u64(fs::last_write_time(file, ignored).time_since_epoch().count());
    return time + fs::file_size(file, ignored);
}

namespace {

class FileSystemDirectory final : public FileSystem {
    const fs::path root;

public:
    explicit FileSystemDirectory(fs::path root) : root(std::move(root)) {}

    std::vector<std::string> list() const override
    {
        std::vector<std::string> paths;
        forEachFile(root, [&](const fs::path& file) { paths.push_back(file.lexically_relative(root)); });
        std::ranges::sort(paths);
        return paths;
    }

    std::optional<std::string> find(const std::string& path) const override
    {
        std::error_code ignored;
        if (!staysInside(path) || !fs::is_regular_file(root / path, ignored)) return {};
        return fs::path(path).lexically_normal();
    }

    std::optional<std::vector<std::byte>> load(const std::string& path, std::size_t limit) const override
    try {
        std::error_code error;
        if (!staysInside(path)) return {};
        const std::uintmax_t size = fs::file_size(root / path, error);  // only regular files have one
        if (error || size > limit) return {};
        std::vector<std::byte> content(size);
        std::ifstream file(root / path, std::ios::binary);
        if (!file.read(reinterpret_cast<char*>(content.data()), std::streamsize(size))) return {};
        return content;
    } catch (const std::bad_alloc&) {
        return {};
    }

    std::optional<u64> stampOf(const std::string& path) const override { return stampOfFile(root / path); }
};

class FileSystemZip final : public FileSystem {
    const base::ZipArchive archive;
    std::unordered_map<std::string, const base::ZipEntry*> entries;
    std::vector<std::string_view> names;  // in the archive's order

public:
    FileSystemZip(base::ZipArchive opened, const std::string& folder) : archive(std::move(opened))
    {
        const std::string prefix = folder.empty() ? "" : folder + '/';
        entries.reserve(archive.entries().size());
        for (const base::ZipEntry& entry : archive.entries()) {
            std::string name = withForwardSlashes(std::string(entry.name));
            if (entry.is_folder || !entry.is_supported() || !name.starts_with(prefix)) continue;
            name.erase(0, prefix.size());
            if (strcasecmp(name.c_str(), packDatabaseName) == 0) name = packDatabaseName;  // mods are recognised by it alike
            const auto [place, isNew] = entries.insert_or_assign(std::move(name), &entry);
            if (isNew) names.push_back(place->first);
        }
    }

    std::vector<std::string> list() const override { return {names.begin(), names.end()}; }

    std::optional<std::string> find(const std::string& path) const override
    {
        const std::string name = fs::path(path).lexically_normal();
        return staysInside(path) && entries.contains(name) ? std::optional(name) : std::nullopt;
    }

    std::optional<std::vector<std::byte>> load(const std::string& path, std::size_t limit) const override
    {
        const auto entry = entries.find(path);
        if (entry == entries.end()) return {};
        return archive.read(*entry->second, limit, base::ZipArchive::Checksum::Ignore);
    }
};

}

std::shared_ptr<const FileSystem> openFileSystem(const TexturePackSource& source)
{
    std::error_code error;
    const fs::file_status status = fs::status(source.path, error);
    if (fs::is_regular_file(status)) {
        if (auto archive = base::ZipArchive::from_file(source.path))
            return std::make_shared<FileSystemZip>(std::move(*archive), source.archiveFolder);
        base::log_once("Failed to load file system as a pack for replacements.");
    } else if (fs::is_directory(status)) {
        const fs::directory_iterator attempt(source.path, error);
        if (!error) return std::make_shared<FileSystemDirectory>(source.path);
        base::log_once("Failed to load file system as a directory for replacements.");
    } else {
        base::log_once("Failed to identify what type of filesystem the path is.");
    }
    return nullptr;
}

u64 stampOfFiles(const base::Path& pack)
{
    u64 stamp = 0;
    const auto add = [&](const fs::path& file) { stamp += (fs::hash_value(file) | 1) * stampOfFile(file); };
    add(pack);
    forEachFile(pack, add);
    return stamp;
}

std::string withForwardSlashes(std::string path)
{
    std::ranges::replace(path, '\\', '/');
    return path;
}

}
