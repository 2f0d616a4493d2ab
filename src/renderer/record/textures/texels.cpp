#include "renderer/record/textures/texels.h"

namespace Vantor {

static TexelColor grey(u32 intensity, u32 alpha) { return {u8(intensity), u8(intensity), u8(intensity), u8(alpha)}; }

static TexelColor decodeRGBA16(u32 pixel)
{
    const auto channel = [pixel](u32 first) { return u8((pixel >> first & 31) << 3 | (pixel >> (first + 2) & 7)); };
    return {channel(11), channel(6), channel(1), u8(pixel % 2 * 255)};
}

static TexelColor decode4(u8 fmt, u32 value, u32 palette)
{
    if (fmt == ColorIndex) return grey(palette << 4 | value, palette << 4 | value);
    const u32 intensity = value & 14;
    return fmt == IntensityAlpha ? grey(intensity << 4 | intensity << 1 | intensity >> 2, value % 2 * 255)
                                 : grey(value * 17, value * 17);
}

namespace {

class TexelReader {
    const std::span<const u8, Tmem::size> tmem;
    const TileDescriptor& tile;
    const u32 tlut, mask = tile.tmemSize(tlut) - 1;

    // Odd rows lie with the two words of each 64 bits exchanged, and the second halves of 32-bit texels in the upper memory.
    u32 byte(u32 row, u32 place, u32 half = 0) const
    {
        return tmem[((tile.tmem * 8u + ((row * tile.line * 8 + place) ^ row % 2 * 4)) & mask) | half];
    }
    TexelColor paletteColor(u32 number) const
    {
        const u32 place = Tmem::half + number * 8, color = u32(tmem[place] << 8 | tmem[place + 1]);
        return tlut == PaletteRGBA16 ? decodeRGBA16(color) : grey(color >> 8, color);
    }

public:
    TexelReader(std::span<const u8, Tmem::size> tmem, const TileDescriptor& tile, u32 tlut) : tmem(tmem), tile(tile), tlut(tlut)
    {}

    TexelColor read(u32 x, u32 y) const
    {
        const u32 place = x << std::min<u32>(tile.siz, Bits16) >> 1, first = byte(y, place);
        const u32 half = x % 2 ? first & 15 : first >> 4;
        if (tlut) return paletteColor(tile.siz == Bits4 ? tile.palette % 16 * 16 + half : first);
        if (tile.siz == Bits4) return decode4(tile.fmt, half, tile.palette);
        if (tile.siz == Bits8)
            return tile.fmt == IntensityAlpha ? grey((first >> 4) * 17, first % 16 * 17) : grey(first, first);
        const u32 second = byte(y, place + 1);
        if (tile.siz == Bits32)
            return {u8(first), u8(second), u8(byte(y, place, Tmem::half)), u8(byte(y, place + 1, Tmem::half))};
        if (tile.fmt == RGBA) return decodeRGBA16(first << 8 | second);
        return tile.fmt == IntensityAlpha ? grey(first, second) : TexelColor{u8(first), u8(second), u8(first), u8(second)};
    }
};

}

std::vector<TexelColor> decodeTexels(std::span<const u8, Tmem::size> tmem, const TileDescriptor& tile, u32 width, u32 height,
                                     u32 tlut)
{
    const TexelReader reader(tmem, tile, tlut);
    std::vector<TexelColor> texels;
    texels.reserve(std::size_t(width) * height);
    for (u32 y = 0; y < height; ++y)
        for (u32 x = 0; x < width; ++x) texels.push_back(reader.read(x, y));
    return texels;
}

}
