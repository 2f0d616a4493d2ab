#include "renderer/record/texture_hash.h"

#include "renderer/record/hash.h"

#include <algorithm>
#include <bitset>
#include <cstring>

namespace Vantor {

u64 hashTmemTexture(const Tmem& tmem, const TileDescriptor& tile, u32 width, u32 height, u32 tlut)
{
    const u32 rowBytes = tile.rowBytes(width), parts = tile.isRGBA32() ? 2 : 1;
    // Rows may overlap, and then there are more of them than memory.
    if (u64(rowBytes) * height * parts > Tmem::size) return hash(tmem.bytes());

    struct {
        u16 width, height, tlut;
        u8 fmt, siz;
    } const kind{u16(width), u16(height), u16(tlut), tile.fmt, tile.siz};
    std::array<u8, sizeof(kind) + Tmem::size + 256 * 2 + 4> content;
    u8* end = content.data();
    const auto append = [&](const void* bytes, u32 count) {
        std::memcpy(end, bytes, 4);
        end += count;
    };
    append(&kind.width, 4);
    append(&kind.tlut, 4);

    const auto& bytes = tmem.bytes();
    for (u32 part = 0; part < parts; ++part)
        for (u32 row = 0; row < height; ++row) {
            const u32 place = (tile.tmem + row * tile.line) * 8, swap = row % 2 * 4;
            for (u32 i = 0; i < rowBytes; i += 4)
                append(&bytes[part * Tmem::half + ((place + i) ^ swap) % tile.tmemSize(tlut)], std::min(4u, rowBytes - i));
        }

    if (!tlut) return hash({content.data(), end});

    // Only the colours that it uses: behind them may lie those of others.
    std::bitset<256> colors;
    for (const u8 number : std::span(content.data() + sizeof kind, end)) {
        colors.set(tile.siz == Bits4 ? number >> 4 : number);
        colors.set(tile.siz == Bits4 ? number & 15 : number);
    }
    const PaletteArea palette(tile);
    for (u32 i = 0; i < palette.size / 8; ++i)
        if (colors[i]) append(&bytes[palette.start + i * 8], 2);
    return hash({content.data(), end});
}

}
