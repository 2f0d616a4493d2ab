// Encodes a render target as the console's pixels. DEPTH and MULTISAMPLED tell what it is.
#extension GL_EXT_samplerless_texture_functions : require
#include "pixels.glsl"
#include "pixelWords.glsl"
#include "bindings.h"
#include "records.glsl"

layout(local_size_x = 8, local_size_y = 8) in;
layout(push_constant) uniform Push { FbCommonCB push; };
layout(set = 0, binding = bindReadbackPixels, std430) buffer Pixels { uint words[]; };
#ifdef MULTISAMPLED
layout(set = 1, binding = bindSource) uniform texture2DMS target;
#else
layout(set = 1, binding = bindSource) uniform texture2D target;
#endif

uint encode(vec4 color, uvec2 position)
{
#ifdef DEPTH
    return encodeDepth(clamp(color.r, 0, 1));
#else
    const uvec4 bytes = uvec4(roundEven(clamp(color, 0, 1) * 255));
    if (push.siz == Bits32 && push.fmt == RGBA) return bytes.r << 24 | bytes.g << 16 | bytes.b << 8 | bytes.a;
    if (push.siz == Bits16 && push.fmt == RGBA) {
        const uint dither = ditherValue(push.ditherPattern, position, push.resolution.x, push.ditherRandomSeed);
        return encodeRGBA16(color, dither, push.usesHDR != 0);
    }
    // Pictures of eight bits a pixel are drawn as if two of them were red and green of one.
    if (push.siz == Bits8 && (push.fmt == ColorIndex || push.fmt == Intensity)) return position.x % 2 == 1 ? bytes.g : bytes.r;
    return 0;
#endif
}

// Others write the rest of the word meanwhile.
void store(uint index, uint pixel)
{
    const uint place = pixelWord(index, push.siz);
    const int shift = pixelShift(index, push.siz), bits = pixelBits(push.siz);
    atomicAnd(words[place], ~bitfieldInsert(0u, ~0u, shift, bits));
    atomicOr(words[place], bitfieldInsert(0u, pixel, shift, bits));
}

void main()
{
    if (any(greaterThanEqual(gl_GlobalInvocationID.xy, push.resolution))) return;
    const uvec2 position = push.offset + gl_GlobalInvocationID.xy;
    const vec4 color = texelFetch(target, ivec2(position), 0);
    store(position.y * push.resolution.x + position.x, swapBytes(encode(color, position), push.siz));
}
