// The console's pixels. Formats and pixel sizes have its numbers; depth counts as a format too.
const uint RGBA = 0, ColorIndex = 2, IntensityAlpha = 3, Intensity = 4, Depth = 5;
const uint Bits4 = 0, Bits8 = 1, Bits16 = 2, Bits32 = 3;

// The console has the highest byte of a pixel first, the PC the lowest.
uint swapBytes(uint pixel, uint siz)
{
    switch (siz) {
    case Bits32: return pixel >> 24 | (pixel >> 8 & 0xFF00) | (pixel & 0xFF00) << 8 | pixel << 24;
    case Bits16: return (pixel << 8 & 0xFF00) | (pixel >> 8 & 0xFF);
    case Bits8:
    case Bits4: return pixel;
    }
    return 0;
}

vec4 fromBytes(uvec4 bytes) { return vec4(bytes) * (1.0 / 255); }

vec4 decodeRGBA32(uint pixel) { return fromBytes(uvec4(pixel >> 24, pixel >> 16, pixel >> 8, pixel) & 255); }

vec4 decodeRGBA16(uint pixel)
{
    const uvec3 color = uvec3(pixel >> 11, pixel >> 6, pixel >> 1) & 31;
    return fromBytes(uvec4(color << 3 | color >> 2, (pixel & 1) * 255));
}

// An intensity and an alpha of eight bits each.
vec4 decodeIA16(uint pixel) { return fromBytes(uvec4(uvec3(pixel >> 8), pixel) & 255); }

// The highest of three bits of coverage, which the target's alpha holds.
uint encodeAlphaBit(float alpha, bool usesHDR) { return uint(roundEven(alpha * (usesHDR ? 65535 : 255))) >> 2 & 1; }

uint encodeRGBA16(vec4 color, uint dither, bool usesHDR)
{
    uvec3 bytes = uvec3(roundEven(clamp(color.rgb * 255, 0, 255)));
    bytes = min(bytes + dither, 255) >> 3;
    return bytes.r << 11 | bytes.g << 6 | bytes.b << 1 | encodeAlphaBit(color.a, usesHDR);
}

// Depth words are floating-point numbers: three bits of exponent, eleven of mantissa, two for the slope. The nearer to the far
// plane, the finer.
float decodeDepth(uint word)
{
    const uint exponent = word >> 13 & 7, mantissa = word >> 2 & 0x7FF;
    const uint depth = (mantissa << (6 - min(6, exponent))) + (0x40000 - (0x40000 >> exponent));
    return float(depth) * (1.0 / 262143);
}

uint encodeDepth(float value)
{
    const uint depth = uint(roundEven(value * 262143));
    const uint exponent = min(31 - findMSB(~(depth << 14)), 7);
    return exponent << 13 | (depth >> (6 - min(6, exponent)) << 2 & 0x1FFC);
}

const uint magicSquare[16] = {0, 6, 1, 7, 4, 2, 5, 3, 3, 5, 2, 4, 7, 1, 6, 0};
const uint bayer[16] = {0, 4, 1, 5, 4, 0, 5, 1, 3, 7, 2, 6, 7, 3, 6, 2};

// The Tiny Encryption Algorithm makes numbers that look random.
uint noise(uint index, uint seed)
{
    const uvec4 key = uvec4(0xA341316C, 0xC8013EA4, 0xAD90777D, 0x7E95761E);
    uint sum = 0;
    for (int cycle = 0; cycle < 16; ++cycle) {
        sum += 0x9E3779B9;
        index += (seed << 4) + key.x ^ seed + sum ^ (seed >> 5) + key.y;
        seed += (index << 4) + key.z ^ index + sum ^ (index >> 5) + key.w;
    }
    return index;
}

// From 0 to 7, to be added before a colour loses its lowest three bits.
uint ditherValue(uint pattern, uvec2 position, uint rowPixels, uint seed)
{
    const uint place = (position.y & 3) * 4 + (position.x & 3);
    switch (pattern) {
    case 0: return magicSquare[place];
    case 1: return bayer[place];
    case 2: return noise(position.y * rowPixels + position.x, seed) & 7;
    }
    return 0;
}
