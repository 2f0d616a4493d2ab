#version 460
#extension GL_GOOGLE_include_directive : require
#include "parts/bindings.h"
#include "parts/records.glsl"

// Vertices that a display list changed after they were transformed.
layout(local_size_x = 64) in;
layout(push_constant) uniform Push { RSPModifyCB push; };
layout(set = 0, binding = bindEdits) uniform utextureBuffer edits;
layout(set = 0, binding = bindEditedPositions, std430) buffer ScreenPositions { vec4 screenPositions[]; };

void main()
{
    const int edit = int(gl_GlobalInvocationID.x);
    if (edit >= push.modifyCount) return;
    const uint what = texelFetch(edits, edit * 2).r, value = texelFetch(edits, edit * 2 + 1).r;
    const uint vertex = what / 2;
    if (what % 2 == 1) screenPositions[vertex].z = value * (1.0 / 65536);
    else screenPositions[vertex].xy = vec2(int(value) >> 16, int(value << 16) >> 16) * 0.25;
}
