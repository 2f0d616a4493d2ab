#version 460
#extension GL_GOOGLE_include_directive : require
#extension GL_EXT_samplerless_texture_functions : require
#include "parts/bindings.h"
#include "parts/records.glsl"

layout(push_constant) uniform Push { TextureCopyCB push; };
layout(set = 0, binding = bindSource) uniform texture2D source;
layout(location = 0) in vec2 uv;
layout(location = 0) out vec4 color;

// Beyond the source's edges its last texels go on.
void main()
{
    const ivec2 texel = ivec2(uv * push.uvScale + push.uvScroll);
    color = texelFetch(source, min(texel, textureSize(source, 0) - 1), 0);
}
