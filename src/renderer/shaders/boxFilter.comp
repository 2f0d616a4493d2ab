#version 460
#extension GL_GOOGLE_include_directive : require
#extension GL_EXT_samplerless_texture_functions : require
#include "parts/bindings.h"
#include "parts/records.glsl"

layout(local_size_x = 8, local_size_y = 8) in;
layout(push_constant) uniform Push { BoxFilterCB push; };
layout(set = 0, binding = bindSource) uniform texture2D source;
layout(set = 0, binding = bindResult) writeonly uniform image2D result;

void main()
{
    const ivec2 position = ivec2(gl_GlobalInvocationID.xy), start = position * push.resolutionScale + push.misalignment;
    vec4 sum = vec4(0);
    for (int y = 0; y < push.resolutionScale.y; ++y)
        for (int x = 0; x < push.resolutionScale.x; ++x)
            sum += texelFetch(source, clamp(start + ivec2(x, y), ivec2(0), push.resolution - 1), 0);
    imageStore(result, position, sum / (push.resolutionScale.x * push.resolutionScale.y));
}
