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
constexpr std::size_t entry_size = 46, end_size = 22, locator_size = 20, longest_comment = 0xFFFF;
constexpr std::uint16_t large_numbers_field = 1, encrypted_flag = 1;
constexpr std::uint32_t see_large_numbers = 0xFFFFFFFF, folder_attribute = 0x10;

namespace {

struct DirectoryPlace {
    std::uint64_t count = 0, size = 0, offset = 0;
};

// Unpacks the bytes of one entry, as many at a time as there is room for.
class Unpacker {
public:
    Unpacker(Method method, Bytes packed) : method(method), input(packed), has_ended(packed.empty())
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
    Bytes input;
    z_stream inflater{};
    ZSTD_DCtx* zstandard = nullptr;
    bool has_ended, is_broken = false;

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
        has_ended = input.empty();
    }

    void inflate_into(std::span<std::byte>& room)
    {
        const auto offered = uInt(std::min<std::size_t>(input.size(), UINT_MAX));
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
        has_ended = result == 0 && input.empty();  // one frame may follow another
        is_broken = ZSTD_isError(result);
    }
};

}

// Where a locator stands before the end of the archive, it leads to a second end with larger numbers.
static std::optional<DirectoryPlace> read_large_end(Bytes bytes, std::size_t end)
{
    if (end < locator_size) return {};
    ByteReader reader(bytes);
    reader.seek(end - locator_size);
    if (reader.u32() != locator_mark) return {};
    reader.skip(4);  // the disk
    reader.seek(reader.u64());
    if (reader.u32() != large_end_mark) return {};
    reader.skip(28);  // its size, versions, disks
    const DirectoryPlace place{reader.u64(), reader.u64(), reader.u64()};
    return reader ? std::optional(place) : std::nullopt;
}

// The end is searched from behind, since a comment may follow it.
static std::optional<DirectoryPlace> find_directory(Bytes bytes)
{
    for (std::size_t back = end_size; back <= std::min(bytes.size(), end_size + longest_comment); ++back) {
        ByteReader reader(bytes.last(back));
        if (reader.u32() != end_mark) continue;
        reader.skip(6);  // disks
        const DirectoryPlace place{reader.u16(), reader.u32(), reader.u32()};
        reader.skip(reader.u16());
        if (reader) return read_large_end(bytes, bytes.size() - back).value_or(place);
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
    const auto file = std::make_shared<MappedFile>();
    const Outcome opened = file->open(path);
    std::optional<ZipArchive> archive = from_memory(file->bytes());
    if (archive) archive->file = file;
    else if (error) *error = opened || opened.error == std::errc::invalid_argument ? ZipError::NotAZip : ZipError::CannotOpen;
    return archive;
}

std::optional<ZipArchive> ZipArchive::from_memory(Bytes bytes)
{
    const std::optional<DirectoryPlace> place = find_directory(bytes);
    if (!place) return {};
    ByteReader whole(bytes);
    whole.seek(place->offset);
    ByteReader reader(whole.take(place->size));
    if (!whole || place->count > reader.left() / entry_size) return {};

    ZipArchive archive;
    archive.bytes = bytes;
    archive.directory.reserve(place->count);
    while (archive.directory.size() < place->count) {
        const std::optional<ZipEntry> entry = read_entry(reader);
        if (!entry) return {};
        archive.directory.push_back(*entry);
    }
    return archive;
}

const ZipEntry* ZipArchive::find(std::string_view name) const { return find_last(directory, name, std::equal_to()); }

const ZipEntry* ZipArchive::find_ignoring_case(std::string_view name) const
{
    return find_last(directory, name, [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); });
}

std::optional<Bytes> ZipArchive::packed_bytes(const ZipEntry& entry) const
{
    ByteReader reader(bytes);
    reader.seek(entry.header_offset);
    if (!entry.is_supported() || reader.u32() != local_header_mark) return {};
    reader.skip(22);  // what the directory has told already
    const std::size_t name_size = reader.u16(), fields_size = reader.u16();
    reader.skip(name_size + fields_size);
    const Bytes packed = reader.take(entry.packed_size);
    if (!reader || entry.size / best_ratio(entry.method) > packed.size()) return {};
    return packed;
}

std::optional<std::vector<std::byte>> ZipArchive::read(const ZipEntry& entry, std::size_t limit, Checksum checksum) const
{
    const std::optional<Bytes> packed = packed_bytes(entry);
    if (!packed || entry.size > limit) return {};
    try {
        std::vector<std::byte> content(entry.size);
        Unpacker unpacker(entry.method, *packed);
        if (!unpacker.fill(content) || !unpacker.ends_here()) return {};
        if (checksum == Checksum::Compare && add_to_checksum(0, content) != entry.checksum) return {};
        return content;
    } catch (const std::bad_alloc&) {
        return {};
    }
}

bool ZipArchive::read_in_pieces(const ZipEntry& entry, const std::function<bool(Bytes)>& take) const
{
    constexpr std::size_t largest_piece = 256 << 10;
    const std::optional<Bytes> packed = packed_bytes(entry);
    if (!packed) return false;
    Unpacker unpacker(entry.method, *packed);
    std::vector<std::byte> piece;
    std::uint32_t checksum = 0;
    for (std::uint64_t left = entry.size; left > 0; left -= piece.size()) {
        piece.resize(std::min(left, largest_piece));
        if (!unpacker.fill(piece) || !take(piece)) return false;
        checksum = add_to_checksum(checksum, piece);
    }
    return unpacker.ends_here() && checksum == entry.checksum;
}

}
