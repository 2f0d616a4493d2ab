#version 460
#extension GL_GOOGLE_include_directive : require
#include "parts/bindings.h"
#include "parts/records.glsl"

// Vertices that a display list changed after they were transformed.
layout(local_size_x = 64) in;
layout(push_constant) uniform Push { RSPModifyCB push; };
layout(set = 0, binding = bindEdits) uniform utextureBuffer edits;
layout(set = 0, binding = bindEditedPositions, std430) buffer ScreenPositions { vec4 screenPositions[]; };

// One end of a line: it moves sideways by half of the line's width.
void widenLine(uint vertex, uint value)
{
    const vec2 along = screenPositions[value >> 9].xy - screenPositions[vertex].xy;
    if (length(along) == 0) return;
    const float width = ((value & 255) * 0.5 + 1.5) * 0.5, side = (value & 256) != 0 ? 1 : -1;
    screenPositions[vertex].xy += vec2(-along.y, along.x) * (side * width / length(along));
}

void main()
{
    const int edit = int(gl_GlobalInvocationID.x);
    if (edit >= push.modifyCount) return;
    const uint what = texelFetch(edits, edit * 2).r, value = texelFetch(edits, edit * 2 + 1).r;
    const uint vertex = (what & 0x7FFFFFFF) >> 1;
    if (what >> 31 == 1) widenLine(vertex, value);
    else if (what % 2 == 1) screenPositions[vertex].z = value * (1.0 / 65536);
    else screenPositions[vertex].xy = vec2(int(value) >> 16, int(value << 16) >> 16) * 0.25;
}
