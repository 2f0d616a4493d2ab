/*
 * Compresses byte vectors in two forms: a deflate stream made by one call of zlib, and a simpler
 * LZSS stream written by hand, which closes with a marker of its end. Both take the whole input at
 * once and share no state.
 */
#include "cartridge/packing.h"

#include <algorithm>
#include <utility>

#include <zlib.h>

namespace cartridge {

std::vector<u8> pack_deflate(const std::vector<u8>& bytes)
{
    z_stream stream{};
    // Negative window bits make a raw stream, without zlib's header and checksum.
    deflateInit2(&stream, Z_BEST_COMPRESSION, Z_DEFLATED, -MAX_WBITS, MAX_MEM_LEVEL, Z_DEFAULT_STRATEGY);
    // The bound is large enough for deflate() to finish in the single call below.
    std::vector<u8> packed(deflateBound(&stream, bytes.size()));
    stream.next_in = const_cast<u8*>(bytes.data());
    stream.avail_in = u32(bytes.size());
    stream.next_out = packed.data();
    stream.avail_out = u32(packed.size());
    deflate(&stream, Z_FINISH);
    packed.resize(stream.total_out);
    deflateEnd(&stream);
    return packed;
}

// A byte of flags, the lowest first, says which of the next eight items are bytes and which repeat earlier ones.
std::vector<u8> pack_lzss(const std::vector<u8>& bytes)
{
    constexpr s64 farthest = 0xFFF, shortest = 2, longest = 17;
    std::vector<s64> latest(0x10000, -farthest - 1);  // where each pair of bytes stood last
    std::vector<u8> packed;
    std::size_t flags = 0;
    u32 items = 0;
    const auto begin_item = [&](bool is_byte) {
        if (items % 8 == 0) flags = packed.size(), packed.push_back(0);
        packed[flags] |= u8(is_byte << items++ % 8);
    };
    const auto repeat = [&](s64 distance, s64 length) {
        begin_item(false);
        // The distance has 12 bits, of which the upper four share a byte with the length less two:
        // distance 0x123 and length 5 become 0x13, 0x23.
        packed.push_back(u8((distance >> 4 & 0xF0) | (length - shortest)));
        packed.push_back(u8(distance));
    };
    const s64 size = s64(bytes.size());
    const auto at = [&](s64 place) { return bytes[std::size_t(place)]; };
    for (s64 place = 0; place < size;) {
        s64 length = 0;
        if (place + 1 < size) {
            // A pair not met yet gives a distance above the farthest, so the loop below doesn't
            // run. A pair met near enough matches in at least its two bytes, so the length is
            // never 1.
            const s64 distance = place - std::exchange(latest[std::size_t(at(place) << 8 | at(place + 1))], place);
            // A repeat may run into the bytes that it makes itself: in "aaaa" the last three
            // repeat at distance 1.
            while (distance <= farthest && length < std::min(longest, size - place) &&
                   at(place + length) == at(place + length - distance))
                ++length;
            if (length) repeat(distance, length);
        }
        if (!length) begin_item(true), packed.push_back(at(place));
        place += std::max<s64>(length, 1);
    }
    // Distance 0 can't come from the loop, since a pair is sought only at earlier places.
    repeat(0, shortest);  // the end
    return packed;
}

}
