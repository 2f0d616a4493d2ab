// Puts a vertex where the target has it. A shader that is SMOOTH has no flat colour to pass on.
#include "draw.glsl"

layout(location = 0) in vec4 position;  // in the console's pixels; of a rectangle the corner, from -1 to 1
layout(location = 1) in vec2 texcoord;
layout(location = 2) in vec4 color;
layout(location = 0) out centroid vec2 pixelTexcoord;
layout(location = 1) out centroid vec4 smoothColor;
#ifdef SMOOTH
vec4 flatColor;
#else
layout(location = 2) out flat vec4 flatColor;
#endif
layout(location = 3) out flat TileView firstView;
layout(location = 8) out flat TileView secondView;
layout(location = 13) out vec2 middleTexcoord;

void main()
{
    vec2 place = position.xy;
    if (!hasFlag(renderRect)) place = vec2(2, -2) * place / framebuffer.resolution + vec2(-1, 1);
    place = place * push.screenScale + push.screenOffset;
    const float depth = hasOneDepth ? rdp.primDepth.x : position.z;
    gl_Position = vec4(place.x, -place.y, depth, 1) * position.w;

    // The general shader's pipelines never cut at the near and far planes.
    const bool isCut = isGeneral && !hasFlag(renderNoNearClipping);
    gl_ClipDistance[0] = isCut ? gl_Position.z : 1;
    gl_ClipDistance[1] = isCut ? gl_Position.w - gl_Position.z : 1;

    pixelTexcoord = middleTexcoord = texcoord;
    smoothColor = flatColor = color;

    // Memory would cost each pixel more.
    firstView = viewTile(0);
    secondView = viewTile(hasTwoCycles ? 1 : 0);
}
