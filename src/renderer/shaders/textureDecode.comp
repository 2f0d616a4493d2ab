#version 460
#extension GL_GOOGLE_include_directive : require
#extension GL_EXT_samplerless_texture_functions : require
#include "parts/bindings.h"
#include "parts/records.glsl"

layout(local_size_x = 8, local_size_y = 8) in;
layout(push_constant) uniform Push { TextureDecodeCB push; };
layout(set = 0, binding = bindSource) uniform utexture1D tmem;
layout(set = 0, binding = bindResult) writeonly uniform image2D result;

uint tmemByte(uint place) { return texelFetch(tmem, int(place), 0).r; }
#include "parts/tmem.glsl"

void main()
{
    const uvec2 position = gl_GlobalInvocationID.xy;
    if (any(greaterThanEqual(position, push.resolution))) return;
    const TmemPicture picture = {push.fmt, push.siz, push.address, push.stride, push.tlut, push.palette};
    imageStore(result, ivec2(position), decodeTexel(picture, position));
}
