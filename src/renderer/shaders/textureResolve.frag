#version 460
#extension GL_GOOGLE_include_directive : require
#extension GL_EXT_samplerless_texture_functions : require
#include "parts/bindings.h"
#include "parts/records.glsl"

layout(constant_id = 0) const int sampleCount = 1;
layout(push_constant) uniform Push { TextureCopyCB push; };
layout(set = 0, binding = bindSource) uniform texture2DMS source;
layout(location = 0) in vec2 uv;
layout(location = 0) out vec4 color;

void main()
{
    color = vec4(0);
    for (int i = 0; i < sampleCount; ++i) color += texelFetch(source, ivec2(uv * push.uvScale + push.uvScroll), i);
    color /= sampleCount;
}
