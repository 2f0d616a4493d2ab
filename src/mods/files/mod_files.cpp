#include "mods/files/mod_files.h"

#include "mods/errors.h"

namespace zarn::mods {

ModFiles::ModFiles(const base::Path& path)
{
    std::error_code error;
    const std::filesystem::file_status status = std::filesystem::status(path, error);
    if (error) throw OpenFailure{ModOpenError::DoesNotExist};
    if (is_directory(status)) {
        folder = path;
        return;
    }
    if (!is_regular_file(status)) throw OpenFailure{ModOpenError::NotAFileOrFolder};
    base::ZipError reason{};
    package = base::ZipArchive::from_file(path, &reason);
    if (!package) throw OpenFailure{reason == base::ZipError::NotAZip ? ModOpenError::InvalidZip : ModOpenError::FileError};
}

ModFiles::ModFiles(std::vector<std::byte> content) : package(base::ZipArchive::from_memory(std::move(content)))
{
    if (!package) throw OpenFailure{ModOpenError::InvalidZip};
}

bool ModFiles::has_texture_pack() const
{
    constexpr char database[] = "vantor.json";
    return package ? package->find_ignoring_case(database) != nullptr : file_exists(database);
}

bool ModFiles::file_exists(const char* name) const
{
    std::error_code ignored;
    return package ? package->find(name) != nullptr : is_regular_file(folder / name, ignored);
}

std::optional<std::string> ModFiles::read_file(const char* name, std::size_t limit) const
{
    if (!file_exists(name)) return {};
    if (!package) {
        std::error_code ignored;
        return file_size(folder / name, ignored) <= limit ? base::read_file(folder / name) : std::nullopt;
    }
    const auto bytes = package->read(*package->find(name), limit);
    return bytes ? std::optional(std::string(base::text_of(*bytes))) : std::nullopt;
}

}
