#include "base/zip.h"

#include <algorithm>
#include <cctype>
#include <climits>
#include <ranges>

#define ZLIB_CONST
#include <zlib.h>
#include <zstd.h>

namespace base {

using Method = ZipEntry::Method;

constexpr std::uint32_t local_header_mark = 0x04034B50, entry_mark = 0x02014B50, end_mark = 0x06054B50;
constexpr std::uint32_t large_end_mark = 0x06064B50, locator_mark = 0x07064B50;
constexpr std::size_t entry_size = 46, end_size = 22, large_end_size = 56, locator_size = 20, header_size = 30;
constexpr std::size_t longest_comment = 0xFFFF, largest_piece = 256 << 10;
constexpr std::uint16_t large_numbers_field = 1, encrypted_flag = 1;
constexpr std::uint32_t see_large_numbers = 0xFFFFFFFF, folder_attribute = 0x10;

namespace {

struct DirectoryPlace {
    std::uint64_t count = 0, size = 0, offset = 0;
};

// Unpacks the bytes of one entry, as many at a time as there is room for.
class Unpacker {
public:
    Unpacker(Method method, const FileReader& file, std::uint64_t offset, std::uint64_t size)
        : method(method), file(file), offset(offset), left(size), has_ended(size == 0)
    {
        if (method == Method::Deflate) is_broken = inflateInit2(&inflater, -MAX_WBITS) != Z_OK;
        if (method == Method::Zstandard) is_broken = !(zstandard = ZSTD_createDCtx());
    }
    Unpacker(const Unpacker&) = delete;
    ~Unpacker()
    {
        inflateEnd(&inflater);
        ZSTD_freeDCtx(zstandard);
    }

    // False if the stream is broken or ends before the room is full.
    bool fill(std::span<std::byte> room)
    {
        while (!room.empty() && !has_ended && !is_broken) {
            if (input.empty() && left > 0) read_piece();
            const std::size_t before = input.size() + room.size();
            if (method == Method::Deflate) inflate_into(room);
            else if (method == Method::Zstandard) decompress_into(room);
            else copy_into(room);
            if (!has_ended && input.size() + room.size() == before) is_broken = true;
        }
        return room.empty() && !is_broken;
    }

    bool ends_here()
    {
        std::byte one_more[1];
        return !fill(one_more) && !is_broken;
    }

private:
    const Method method;
    const FileReader& file;
    std::uint64_t offset, left;  // of what was not read yet
    std::vector<std::byte> piece;
    Bytes input;  // the rest of the piece
    z_stream inflater{};
    ZSTD_DCtx* zstandard = nullptr;
    bool has_ended, is_broken = false;

    void read_piece()
    {
        input = piece = file.read(offset, std::min<std::uint64_t>(left, largest_piece));
        offset += piece.size();
        left -= piece.size();
    }

    void advance(std::size_t consumed, std::span<std::byte>& room, std::size_t produced)
    {
        input = input.subspan(consumed);
        room = room.subspan(produced);
    }

    void copy_into(std::span<std::byte>& room)
    {
        const std::size_t count = std::min(input.size(), room.size());
        std::copy_n(input.begin(), count, room.begin());
        advance(count, room, count);
        has_ended = input.empty() && left == 0;
    }

    void inflate_into(std::span<std::byte>& room)
    {
        const auto offered = uInt(input.size());
        const auto wanted = uInt(std::min<std::size_t>(room.size(), UINT_MAX));
        inflater.next_in = reinterpret_cast<const Bytef*>(input.data());
        inflater.avail_in = offered;
        inflater.next_out = reinterpret_cast<Bytef*>(room.data());
        inflater.avail_out = wanted;
        const int result = inflate(&inflater, Z_NO_FLUSH);
        advance(offered - inflater.avail_in, room, wanted - inflater.avail_out);
        has_ended = result == Z_STREAM_END;
        is_broken = !has_ended && result != Z_OK;
    }

    void decompress_into(std::span<std::byte>& room)
    {
        ZSTD_inBuffer from{input.data(), input.size(), 0};
        ZSTD_outBuffer to{room.data(), room.size(), 0};
        const std::size_t result = ZSTD_decompressStream(zstandard, &to, &from);
        advance(from.pos, room, to.pos);
        has_ended = result == 0 && input.empty() && left == 0;  // one frame may follow another
        is_broken = ZSTD_isError(result);
    }
};

}

// Where a locator stands before the end of the archive, it leads to a second end with larger numbers.
static std::optional<DirectoryPlace> read_large_end(const FileReader& file, std::uint64_t end)
{
    if (end < locator_size) return {};
    const std::vector<std::byte> locator = file.read(end - locator_size, locator_size);
    ByteReader leads(locator);
    if (leads.u32() != locator_mark) return {};
    leads.skip(4);  // the disk
    const std::vector<std::byte> large_end = file.read(leads.u64(), large_end_size);
    ByteReader reader(large_end);
    if (reader.u32() != large_end_mark) return {};
    reader.skip(28);  // its size, versions, disks
    const DirectoryPlace place{reader.u64(), reader.u64(), reader.u64()};
    return reader ? std::optional(place) : std::nullopt;
}

// The end is searched from behind, since a comment may follow it.
static std::optional<DirectoryPlace> find_directory(const FileReader& file)
{
    const std::uint64_t most = std::min<std::uint64_t>(file.size(), end_size + longest_comment);
    const std::vector<std::byte> bytes = file.read(file.size() - most, most);
    for (std::size_t back = end_size; back <= bytes.size(); ++back) {
        ByteReader reader(Bytes(bytes).last(back));
        if (reader.u32() != end_mark) continue;
        reader.skip(6);  // disks
        const DirectoryPlace place{reader.u16(), reader.u32(), reader.u32()};
        reader.skip(reader.u16());
        if (reader) return read_large_end(file, file.size() - back).value_or(place);
    }
    return {};
}

static void read_large_numbers(ByteReader fields, ZipEntry& entry)
{
    while (fields.left() > 0) {
        const std::uint16_t kind = fields.u16();
        ByteReader field(fields.take(fields.u16()));
        if (kind != large_numbers_field) continue;
        for (std::uint64_t* number : {&entry.size, &entry.packed_size, &entry.header_offset})
            if (*number == see_large_numbers && field.left() >= sizeof *number) *number = field.u64();
    }
}

static std::optional<ZipEntry> read_entry(ByteReader& reader)
{
    if (reader.u32() != entry_mark) return {};
    ZipEntry entry;
    reader.skip(4);  // versions
    entry.is_encrypted = reader.u16() & encrypted_flag;
    entry.method = Method(reader.u16());
    reader.skip(4);  // time and date
    entry.checksum = reader.u32();
    entry.packed_size = reader.u32();
    entry.size = reader.u32();
    const std::uint16_t name_size = reader.u16(), fields_size = reader.u16(), comment_size = reader.u16();
    reader.skip(4);  // the disk, and whether it is text
    const std::uint32_t attributes = reader.u32();
    entry.header_offset = reader.u32();
    entry.name = reader.take_text(name_size);
    entry.is_folder = entry.name.ends_with('/') || attributes & folder_attribute;
    if (entry.name.starts_with("./")) entry.name.remove_prefix(2);  // some tools write it before each
    read_large_numbers(ByteReader(reader.take(fields_size)), entry);
    reader.skip(comment_size);
    return reader ? std::optional(entry) : std::nullopt;
}

// How many bytes a packed one becomes at the very most.
static std::uint64_t best_ratio(Method method)
{
    return method == Method::Deflate ? 1032 : method == Method::Zstandard ? 32768 : 1;
}

static std::uint32_t add_to_checksum(std::uint32_t checksum, Bytes bytes)
{
    return std::uint32_t(crc32_z(checksum, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()));
}

template <class Equal>
static const ZipEntry* find_last(const std::vector<ZipEntry>& entries, std::string_view name, Equal equal)
{
    for (const ZipEntry& entry : entries | std::views::reverse)
        if (!entry.is_folder && std::ranges::equal(entry.name, name, equal)) return &entry;
    return nullptr;
}

bool ZipEntry::is_supported() const
{
    return !is_encrypted && (method == Method::Stored || method == Method::Deflate || method == Method::Zstandard);
}

std::optional<ZipArchive> ZipArchive::from_file(const Path& path, ZipError* error)
{
    const auto file = std::make_shared<FileReader>();
    const Outcome opened = file->open(path);
    ZipArchive archive;
    archive.file = file;
    if (opened && archive.read_directory()) return archive;
    if (error) *error = opened || opened.error == std::errc::invalid_argument ? ZipError::NotAZip : ZipError::CannotOpen;
    return {};
}

std::optional<ZipArchive> ZipArchive::from_memory(std::vector<std::byte> content)
{
    ZipArchive archive;
    archive.file = std::make_shared<FileReader>(std::move(content));
    return archive.read_directory() ? std::optional(std::move(archive)) : std::nullopt;
}

bool ZipArchive::read_directory()
{
    const std::optional<DirectoryPlace> place = find_directory(*file);
    if (!place) return false;
    names = std::make_shared<const std::vector<std::byte>>(file->read(place->offset, place->size));
    ByteReader reader(*names);
    if (reader.left() < place->size || place->count > reader.left() / entry_size) return false;
    directory.reserve(place->count);
    while (directory.size() < place->count) {
        const std::optional<ZipEntry> entry = read_entry(reader);
        if (!entry) return false;
        directory.push_back(*entry);
    }
    return true;
}

const ZipEntry* ZipArchive::find(std::string_view name) const { return find_last(directory, name, std::equal_to()); }

const ZipEntry* ZipArchive::find_ignoring_case(std::string_view name) const
{
    return find_last(directory, name, [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); });
}

// Where its packed bytes begin, unless they can't be what the directory tells.
std::optional<std::uint64_t> ZipArchive::find_packed(const ZipEntry& entry) const
{
    const std::vector<std::byte> header = file->read(entry.header_offset, header_size);
    ByteReader reader(header);
    if (!entry.is_supported() || reader.u32() != local_header_mark) return {};
    reader.skip(22);  // what the directory has told already
    const std::uint64_t behind_header = entry.header_offset + header_size, start = behind_header + reader.u16() + reader.u16();
    if (!reader || start > file->size() || entry.packed_size > file->size() - start) return {};
    if (entry.size / best_ratio(entry.method) > entry.packed_size) return {};
    return start;
}

std::optional<std::vector<std::byte>> ZipArchive::read(const ZipEntry& entry, std::size_t limit, Checksum checksum) const
{
    const std::optional<std::uint64_t> start = find_packed(entry);
    if (!start || entry.size > limit) return {};
    try {
        std::vector<std::byte> content(entry.size);
        Unpacker unpacker(entry.method, *file, *start, entry.packed_size);
        if (!unpacker.fill(content) || !unpacker.ends_here()) return {};
        if (checksum == Checksum::Compare && add_to_checksum(0, content) != entry.checksum) return {};
        return content;
    } catch (const std::bad_alloc&) {
        return {};
    }
}

bool ZipArchive::read_in_pieces(const ZipEntry& entry, const std::function<bool(Bytes)>& take) const
{
    const std::optional<std::uint64_t> start = find_packed(entry);
    if (!start) return false;
    Unpacker unpacker(entry.method, *file, *start, entry.packed_size);
    std::vector<std::byte> piece;
    std::uint32_t checksum = 0;
    for (std::uint64_t left = entry.size; left > 0; left -= piece.size()) {
        piece.resize(std::min<std::uint64_t>(left, largest_piece));
        if (!unpacker.fill(piece) || !take(piece)) return false;
        checksum = add_to_checksum(checksum, piece);
    }
    return unpacker.ends_here() && checksum == entry.checksum;
}

}
