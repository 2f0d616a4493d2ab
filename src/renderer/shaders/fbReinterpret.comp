#version 460
#extension GL_GOOGLE_include_directive : require
#extension GL_EXT_samplerless_texture_functions : require
#include "parts/pixels.glsl"
#include "parts/bindings.h"
#include "parts/records.glsl"

// Reads a copied picture as if its pixels had another format or size.
layout(local_size_x = 8, local_size_y = 8) in;
layout(push_constant) uniform Push { FbReinterpretCB push; };
layout(set = 0, binding = bindSource) uniform texture2D source;
layout(set = 0, binding = bindReinterpretPalette) uniform utexture1D palette;
layout(set = 0, binding = bindReinterpretResult) writeonly uniform image2D result;

uint paletteByte(uint place) { return texelFetch(palette, int(place & 4095), 0).r; }

// Half of a 16-bit colour is an index into the palette, which lies in the upper half of texture memory, each entry four times.
vec4 lookUp(vec4 color, uint column, uvec2 sourcePosition)
{
    const uvec2 drawn = sourcePosition + push.ditherOffset;
    const uint dither = ditherValue(push.ditherPattern, drawn, push.resolution.x, push.ditherRandomSeed);
    const uint pixel = encodeRGBA16(color, dither, push.usesHDR != 0);
    const uint place = 2048 + (column % 2 == 0 ? pixel >> 8 : pixel & 255) * 8;
    const uint entry = paletteByte(place) << 8 | paletteByte(place + 1);
    if (push.tlutFormat == 0x8001) return decodeRGBA16(entry);
    return push.tlutFormat == 0xC001 ? decodeIA16(entry) : vec4(0, 0, 0, 1);
}

vec4 read8(vec4 color, uint column)
{
    const uint value = uint(roundEven(clamp(column % 2 == 1 ? color.g : color.r, 0, 1) * 255));
    return push.dstFmt == IntensityAlpha ? fromBytes(uvec4(uvec3(value >> 4), value & 15) * 17) : fromBytes(uvec4(value));
}

vec4 readIA16(vec4 color)
{
    const uvec4 bits = uvec4(roundEven(clamp(color * 1023, 0, 1023)));
    const uint word = bits.r << 22 | bits.g << 12 | bits.b << 2 | (bits.a > 0 ? 3 : 0);
    return vec4(vec3(word >> 16), word & 0xFFFF) / 65535;
}

vec4 reinterpret(vec4 color, uint column, uvec2 sourcePosition)
{
    const bool from16 = push.srcFmt == RGBA && push.srcSiz == Bits16;
    if (from16 && push.dstSiz == Bits8 && push.tlutFormat > 0) return lookUp(color, column, sourcePosition);
    if (push.srcSiz == Bits8 && push.dstSiz == Bits8 && push.dstFmt >= ColorIndex && push.dstFmt <= Intensity)
        return read8(color, sourcePosition.x);
    if (from16 && push.dstSiz == Bits16 && push.dstFmt == IntensityAlpha) return readIA16(color);
    return color;
}

void main()
{
    const uvec2 position = gl_GlobalInvocationID.xy;
    if (any(greaterThanEqual(position, push.resolution))) return;
    const uvec2 sourcePosition = uvec2(floor(position.x * push.sampleScale), position.y);
    const vec4 color = texelFetch(source, ivec2(sourcePosition), 0);
    imageStore(result, ivec2(position), reinterpret(color, position.x, sourcePosition));
}
