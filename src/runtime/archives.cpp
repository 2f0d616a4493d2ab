/*
 * Looks for cartridge images in a file held in memory and offers each to a callback until that
 * accepts one. A gzip or xz file is first unpacked whole into one block; what comes out, or the
 * file itself, is then tested for the marks of zip, 7z and tar. Entries are sifted by size, then
 * by their first four bytes, and only then read in full. The stop token is asked between entries
 * and between unpacking steps.
 */
#include "runtime/archives.h"

#include "runtime/image.h"

#include <algorithm>
#include <memory>
#include <optional>

#include <archive.h>
#include <archive_entry.h>
#include <lzma.h>
#include <zlib.h>

namespace zarn {

using namespace std::string_view_literals;
using TakeImage = std::function<bool(std::string image)>;

// No archive that the program reads holds more in earnest.
constexpr la_int64_t largest_content = 1 << 30;

static bool can_be_image(la_int64_t size) { return size >= la_int64_t(smallest_image) && size <= la_int64_t(largest_image); }

// Needs a size of at least 4, or size - 4 would wrap round. The first four bytes decide by
// themselves, so an entry that is no image isn't read in full.
static std::optional<std::string> read_image(archive* reader, std::size_t size)
{
    std::string image(4, 0);
    if (archive_read_data(reader, image.data(), 4) != 4 || !is_image(image)) return {};
    image.resize(size);
    if (archive_read_data(reader, &image[4], size - 4) != la_ssize_t(size - 4)) return {};
    // Only a read that meets the entry's end compares its checksum.
    char beyond;
    // Zero means the end was reached cleanly. One byte more means that the entry is longer than
    // its header said, and a negative result is an error such as a wrong checksum; both drop the
    // image.
    if (archive_read_data(reader, &beyond, 1) != 0) return {};
    return image;
}

static void read_entries(std::string_view bytes, int (*support_format)(archive*), const TakeImage& take,
                         const std::stop_token& stop)
{
    const std::unique_ptr<archive, int (*)(archive*)> reader(archive_read_new(), archive_read_free);
    support_format(reader.get());
    if (archive_read_open_memory(reader.get(), bytes.data(), bytes.size()) != ARCHIVE_OK) return;

    la_int64_t content = 0;
    // An entry that only brings a warning is still read, while a failed or fatal result ends the
    // search.
    for (archive_entry* entry; !stop.stop_requested() && archive_read_next_header(reader.get(), &entry) >= ARCHIVE_WARN;) {
        const la_int64_t size = archive_entry_size(entry);
        // Skipped entries count too. Comparing with what is left avoids an overflowing sum: after
        // 1,000,000,000 bytes only 73,741,824 remain, so an entry of 100,000,000 ends the search.
        if (size > largest_content - content) return;
        content += size;
        if (archive_entry_filetype(entry) != AE_IFREG || !can_be_image(size)) continue;
        if (auto image = read_image(reader.get(), std::size_t(size)); image && take(std::move(*image))) return;
    }
}

// True means that a mark was recognised, even if no image was found or taken. The caller relies on
// this not to offer the archive itself as an image.
static bool read_archive(std::string_view bytes, const TakeImage& take, const std::stop_token& stop)
{
    const struct {
        std::size_t offset;
        std::string_view mark;
        int (*support_format)(archive*);
    } formats[] = {
        {0, "PK\3\4", archive_read_support_format_zip_seekable},
        {0, "PK\5\6", archive_read_support_format_zip_seekable},
        {0, "7z\xBC\xAF\x27\x1C", archive_read_support_format_7zip},
        {257, "ustar", archive_read_support_format_tar},
    };
    for (const auto& format : formats) {
        // The size is compared first because substr throws when the offset lies beyond the end.
        if (bytes.size() < format.offset || !bytes.substr(format.offset).starts_with(format.mark)) continue;
        read_entries(bytes, format.support_format, take, stop);
        return true;
    }
    return false;
}

// Lets unpack() test the results of both libraries by zlib's names.
static_assert(int(LZMA_OK) == Z_OK && int(LZMA_STREAM_END) == Z_STREAM_END);

// Step by step, so that it can be told to stop. Gives the size, 0 on failure.
template <class Stream, class Step>
static std::size_t unpack(Stream& stream, std::string_view packed, char* room, const std::stop_token& stop, const Step& step)
{
    constexpr std::size_t largest_step = 8 << 20;
    stream.next_in = reinterpret_cast<decltype(stream.next_in)>(const_cast<char*>(packed.data()));
    stream.avail_in = decltype(stream.avail_in)(packed.size());
    stream.next_out = reinterpret_cast<decltype(stream.next_out)>(room);
    int result = Z_OK;
    while (result == Z_OK && stream.total_out < largest_archive && !stop.stop_requested()) {
        // The library moves next_out on by itself, so only the room for this step is set anew. The
        // last step is cut short to end with the room.
        stream.avail_out = decltype(stream.avail_out)(std::min<std::size_t>(largest_step, largest_archive - stream.total_out));
        result = step(stream);
    }
    // Only a stream that reached its end counts. One that was stopped, was damaged or filled the
    // room without ending gives 0.
    return result == Z_STREAM_END ? stream.total_out : 0;
}

static std::size_t unpack_gzip(std::string_view packed, char* room, const std::stop_token& stop)
{
    constexpr int with_gzip_head = 16;
    z_stream stream{};
    // 16 on top of the window bits, 31 in all, tells zlib to expect gzip's head and trailer
    // instead of its own.
    if (inflateInit2(&stream, MAX_WBITS + with_gzip_head) != Z_OK) return 0;
    const std::size_t size = unpack(stream, packed, room, stop, [](z_stream& all) { return inflate(&all, Z_NO_FLUSH); });
    inflateEnd(&stream);
    return size;
}

static std::size_t unpack_xz(std::string_view packed, char* room, const std::stop_token& stop)
{
    constexpr std::uint64_t memory_limit = 512 << 20;
    lzma_stream stream = LZMA_STREAM_INIT;
    // A file that needs more memory than the limit fails. As concatenated streams are allowed, the
    // decoder reports the end only when told that no more input follows, which is why each step
    // passes LZMA_FINISH.
    if (lzma_stream_decoder(&stream, memory_limit, LZMA_CONCATENATED) != LZMA_OK) return 0;
    const std::size_t size = unpack(stream, packed, room, stop, [](lzma_stream& all) { return lzma_code(&all, LZMA_FINISH); });
    lzma_end(&stream);
    return size;
}

void find_images(std::string file, const TakeImage& take, const std::stop_token& stop)
{
    // The xz mark ends in a zero byte, which only a string_view literal keeps.
    const bool gzip = file.starts_with("\x1F\x8B"), xz = file.starts_with("\3757zXZ\0"sv);
    if (!gzip && !xz) {
        // A file without a known mark is offered unchecked, whereas unpacked content must pass the
        // tests of size and head below.
        if (!read_archive(file, take, stop)) take(std::move(file));
        return;
    }
    // A room of the largest size, of which the PC only provides what is used.
    const auto room = std::make_unique_for_overwrite<char[]>(largest_archive);
    // Failed unpacking leaves an empty view, which matches no mark.
    const std::string_view content(room.get(), (gzip ? unpack_gzip : unpack_xz)(file, room.get(), stop));
    if (!read_archive(content, take, stop) && can_be_image(la_int64_t(content.size())) && is_image(content))
        take(std::string(content));
}

}
