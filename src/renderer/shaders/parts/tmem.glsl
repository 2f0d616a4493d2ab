// Texels as they lie in the console's texture memory, which whoever includes this can read: uint tmemByte(uint place).
#include "pixels.glsl"

struct TmemPicture {
    uint fmt, siz;
    uint address, stride;  // in bytes
    uint tlut;             // the palette's format: 0 for none, 0x8000 for RGBA, 0xC000 for intensity and alpha
    uint palette;          // of 16 colours
};

// Odd rows lie with the two words of each 64 bits exchanged.
uint readTmem(TmemPicture picture, uint offset, bool isOddRow, uint mask, uint upperHalf)
{
    uint place = offset;
    if (isOddRow) {
        const uint row = picture.stride == 0 ? 0 : offset / picture.stride * picture.stride;
        place = row + ((offset - row) / 4 ^ 1) * 4 + (offset & 3);
    }
    return tmemByte(((picture.address + place & mask) | upperHalf) & 4095);
}

vec4 decodePalette(uint place, uint tlut)
{
    const uint color = tmemByte(place & 4095) << 8 | tmemByte(place + 1 & 4095);
    return tlut == 0x8000 ? decodeRGBA16(color) : tlut == 0xC000 ? decodeIA16(color) : vec4(0, 0, 0, 1);
}

vec4 decode4(uint fmt, uint value, uint palette)
{
    if (fmt > Intensity) return vec4(0, 0, 0, 1);
    if (fmt == ColorIndex) return fromBytes(uvec4(palette << 4 | value));
    if (fmt != IntensityAlpha) return fromBytes(uvec4(value * 17));
    const uint intensity = value & 14;
    return fromBytes(uvec4(uvec3(intensity << 4 | intensity << 1 | intensity >> 2), (value & 1) * 255));
}

vec4 decode8(uint fmt, uint value)
{
    if (fmt > Intensity) return vec4(0, 0, 0, 1);
    return fromBytes(fmt == IntensityAlpha ? uvec4(uvec3(value >> 4), value & 15) * 17 : uvec4(value));
}

vec4 decode16(uint fmt, uint high, uint low)
{
    if (fmt > Intensity) return vec4(0, 0, 0, 1);
    if (fmt == RGBA) return decodeRGBA16(high << 8 | low);
    return fromBytes(fmt == IntensityAlpha ? uvec4(uvec3(high), low) : uvec4(high, low, high, low));
}

vec4 decodeTexel(TmemPicture picture, uvec2 texel)
{
    // Colours of 32 bits lie in both halves of texture memory; with a palette, the upper half is the palette's.
    const bool isRGBA32 = picture.fmt == RGBA && picture.siz == Bits32, hasPalette = picture.tlut > 0;
    const uint mask = isRGBA32 || hasPalette ? 2047 : 4095;
    const uint offset = texel.y * picture.stride + (texel.x << (isRGBA32 ? Bits16 : picture.siz) >> 1);
    const bool isOddRow = texel.y % 2 == 1;
    const uint first = readTmem(picture, offset, isOddRow, mask, 0);
    const uint half4 = texel.x % 2 == 0 ? first >> 4 : first & 15;
    if (hasPalette) {
        const uint place = picture.siz == Bits4 ? (picture.palette << 7) + (half4 << 3) : first << 3;
        return decodePalette(2048 + place, picture.tlut);
    }
    if (picture.siz == Bits4) return decode4(picture.fmt, half4, picture.palette);
    if (picture.siz == Bits8) return decode8(picture.fmt, first);

    const uint second = readTmem(picture, offset + 1, isOddRow, mask, 0);
    if (picture.siz == Bits16) return decode16(picture.fmt, first, second);
    if (picture.siz > Bits32 || picture.fmt > Intensity) return vec4(0, 0, 0, 1);

    const uint rest = isRGBA32 ? offset : offset + 2, upperHalf = isRGBA32 ? 2048 : 0;
    const uint third = readTmem(picture, rest, isOddRow, mask, upperHalf);
    const uint fourth = readTmem(picture, rest + 1, isOddRow, mask, upperHalf);
    if (isRGBA32) return fromBytes(uvec4(first, second, third, fourth));
    return fromBytes(texel.x % 2 == 1 ? uvec4(first, second, first, second) : uvec4(third, fourth, third, fourth));
}
