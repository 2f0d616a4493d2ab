// Reads zip archives, also those beyond 4 GiB and 65,535 entries: mods and texture packs.
#pragma once

#include "base/file_reader.h"

#include <memory>

namespace base {

// What the archive's directory claims. The name is any bytes: check it before it becomes a path.
struct ZipEntry {
    enum class Method : std::uint16_t { Stored = 0, Deflate = 8, Zstandard = 93 };

    std::string_view name;  // lives as long as the archive
    Method method{};
    bool is_folder = false, is_encrypted = false;
    std::uint32_t checksum = 0;
    std::uint64_t size = 0, packed_size = 0, header_offset = 0;

    bool is_supported() const;
};

enum class ZipError { CannotOpen, NotAZip };

// Any number of threads may read at once. Reading succeeds only if an entry has exactly its size, so of an archive that is
// written over while it is open, entries become unreadable.
class ZipArchive {
public:
    static std::optional<ZipArchive> from_file(const Path& path, ZipError* error = nullptr);
    static std::optional<ZipArchive> from_memory(std::vector<std::byte> content);

    // In the order of the directory.
    const std::vector<ZipEntry>& entries() const { return directory; }
    // The last file of this name. It searches them all: keep an index if you look for many.
    const ZipEntry* find(std::string_view name) const;
    const ZipEntry* find_ignoring_case(std::string_view name) const;

    enum class Checksum { Compare, Ignore };
    // Nothing for an entry that is broken or larger than the limit.
    std::optional<std::vector<std::byte>> read(const ZipEntry& entry, std::size_t limit,
                                               Checksum checksum = Checksum::Compare) const;
    // For entries of any size. `take` can end it by returning false. Only the result tells whether the pieces were sound.
    bool read_in_pieces(const ZipEntry& entry, const std::function<bool(Bytes)>& take) const;

private:
    std::shared_ptr<const FileReader> file;
    std::shared_ptr<const std::vector<std::byte>> names;
    std::vector<ZipEntry> directory;

    ZipArchive() = default;
    bool read_directory();
    std::optional<std::uint64_t> find_packed(const ZipEntry& entry) const;
};

}
