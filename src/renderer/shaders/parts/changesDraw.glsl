// Draws what the game's own code wrote into a framebuffer over what was drawn. DEPTH tells what it is.
#extension GL_EXT_samplerless_texture_functions : require
#include "bindings.h"
#include "records.glsl"

layout(push_constant) uniform Push { FbChangesDrawCommonCB push; };
layout(set = 0, binding = bindChangedColors) uniform texture2D colors;
layout(set = 0, binding = bindChangedDepths) uniform texture2D depths;
layout(set = 0, binding = bindChangeMask) uniform utexture2D changes;
layout(location = 0) in vec2 uv;
#ifndef DEPTH
layout(location = 0) out vec4 color;
#endif

void main()
{
    const ivec2 texel = ivec2(uv * push.resolution);
    if (texelFetch(changes, texel, 0).r == 0) discard;
#ifdef DEPTH
    gl_FragDepth = texelFetch(depths, texel, 0).r;
#else
    color = texelFetch(colors, texel, 0);
#endif
}
