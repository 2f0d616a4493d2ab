#include "renderer/record/textures/texture_hash.h"

#include "renderer/record/hash.h"

#include <bit>
#include <cstring>

namespace Vantor {

static u8* append(u8* end, const auto& value)
{
    std::memcpy(end, &value, sizeof value);
    return end + sizeof value;
}

// Writes whole words, also where a row ends within one.
static u8* appendRows(u8* end, const Tmem& tmem, const TileDescriptor& tile, u32 tlut, u32 rowBytes, u32 rows)
{
    const u32 mask = tile.tmemSize(tlut) - 1;
    for (u32 part = 0; part < (tile.isRGBA32() ? 2 : 1); ++part) {
        const u8* const bytes = &tmem.bytes()[part * Tmem::half];
        for (u32 row = 0; row < rows; ++row, end += rowBytes) {
            const u32 place = (tile.tmem + row * tile.line) * 8;
            for (u32 i = 0; i < rowBytes; i += 8) {
                u64 word;
                std::memcpy(&word, &bytes[(place + i) & mask], sizeof word);
                append(end + i, row % 2 ? std::rotl(word, 32) : word);
            }
        }
    }
    return end;
}

// Only the colours that the numbers use: behind them may lie those of others.
static u8* appendColors(u8* end, const Tmem& tmem, const TileDescriptor& tile, std::span<const u8> numbers)
{
    std::array<bool, 256> bytes{}, halves{};
    for (const u8 number : numbers) bytes[number] = true;
    if (tile.siz == Bits4)
        for (u32 i = 0; i < bytes.size(); ++i)
            if (bytes[i]) halves[i >> 4] = halves[i & 15] = true;
    const auto& used = tile.siz == Bits4 ? halves : bytes;

    const PaletteArea palette(tile);
    for (u32 i = 0; i < palette.size / 8; ++i) {
        std::memcpy(end, &tmem.bytes()[palette.start + i * 8], sizeof(u16));
        end += used[i] * sizeof(u16);
    }
    return end;
}

u64 hashTmemTexture(const Tmem& tmem, const TileDescriptor& tile, u32 width, u32 height, u32 tlut)
{
    constexpr u32 longest_head = 16, longest_palette = 256 * sizeof(u16);
    std::array<u8, longest_head + Tmem::size + longest_palette + sizeof(u64)> content;
    u8* end = append(content.data(), std::array{u16(width), u16(height), u16(tlut), u16(tile.siz << 8 | tile.fmt)});

    // Rows that overlap may be more than memory. Then what they span counts once, with how they lie in it.
    u32 rowBytes = tile.rowBytes(width), rows = height;
    if (u64(rowBytes) * rows * (tile.isRGBA32() ? 2 : 1) > Tmem::size) {
        end = append(end, std::array<u16, 3>{tile.line, tile.tmem, tile.palette});
        rowBytes = std::min((tile.tmemBytes(width, height) + 7) / 8 * 8, tile.tmemSize(tlut));
        rows = 1;
    }
    const u8* const texels = end;
    end = appendRows(end, tmem, tile, tlut, rowBytes, rows);
    if (tlut) end = appendColors(end, tmem, tile, {texels, end});
    return hash({content.data(), end});
}

}
