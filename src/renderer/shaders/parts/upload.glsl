// Decodes pixels that the game's own code wrote into a framebuffer, and marks them.
#include "pixels.glsl"
#include "pixelWords.glsl"
#include "bindings.h"
#include "records.glsl"

layout(local_size_x = 8, local_size_y = 8) in;
layout(push_constant) uniform Push { FbCommonCB push; };
layout(set = 0, binding = bindNewPixels, std430) readonly buffer NewPixels { uint newWords[]; };
#ifdef COMPARE
layout(set = 0, binding = bindOldPixels, std430) readonly buffer OldPixels { uint oldWords[]; };
layout(set = 0, binding = bindChangedCount, std430) buffer Count { uint changedCount; };
#endif
layout(set = 1, binding = bindChangedColors) writeonly uniform image2D colors;
layout(set = 1, binding = bindChangedDepths) writeonly uniform image2D depths;
layout(set = 1, binding = bindChangeMask) writeonly uniform uimage2D changes;

vec4 decode(uint pixel)
{
    if (push.siz == Bits8) return fromBytes(uvec4(pixel));
    if (push.fmt != RGBA) return vec4(0);
    return push.siz == Bits32 ? decodeRGBA32(pixel) : push.siz == Bits16 ? decodeRGBA16(pixel) : vec4(0);
}

uint pick(uint word, uint index) { return bitfieldExtract(word, pixelShift(index, push.siz), pixelBits(push.siz)); }

void main()
{
    const uvec2 position = gl_GlobalInvocationID.xy;
    if (any(greaterThanEqual(position, push.resolution))) return;
    const uint index = position.y * push.resolution.x + position.x;
    const ivec2 target = ivec2(position);
    uint pixel = pick(newWords[pixelWord(index, push.siz)], index);
#ifdef COMPARE
    const uint before = index + push.offset.y * push.resolution.x;
    if (pixel == pick(oldWords[pixelWord(before, push.siz)], before)) {
        imageStore(changes, target, uvec4(0));
        return;
    }
    atomicAdd(changedCount, 1);
#endif
    pixel = swapBytes(pixel, push.siz);
    if (push.fmt == Depth) imageStore(depths, target, vec4(decodeDepth(pixel)));
    else imageStore(colors, target, decode(pixel));
    imageStore(changes, target, uvec4(1));
}
