// Triangles whose vertex lies behind what was drawn collapse to a point. MULTISAMPLED tells how the depth was drawn.
#extension GL_EXT_samplerless_texture_functions : require
#include "bindings.h"
#include "records.glsl"

layout(local_size_x = 1) in;
layout(push_constant) uniform Push { RSPVertexTestZCB push; };
layout(set = 0, binding = bindTestedPositions, std430) readonly buffer ScreenPositions { vec4 screenPositions[]; };
layout(set = 0, binding = bindFaces, std430) readonly buffer Source { uint source[]; };
layout(set = 0, binding = bindTestedFaces, std430) writeonly buffer Result { uint result[]; };
#ifdef MULTISAMPLED
layout(set = 1, binding = bindBackgroundDepth) uniform texture2DMS background;
#else
layout(set = 1, binding = bindBackgroundDepth) uniform texture2D background;
#endif

void main()
{
    const vec3 position = screenPositions[push.vertexIndex].xyz;
    const ivec2 pixel = ivec2(floor(position.xy * push.pixelScale + push.pixelOffset));
    const bool isHidden = texelFetch(background, pixel, 0).r <= position.z;
    for (uint i = 0; i < push.indexCount; ++i)
        result[push.dstIndexStart + i] = isHidden ? push.vertexIndex : source[push.srcIndexStart + i];
}
