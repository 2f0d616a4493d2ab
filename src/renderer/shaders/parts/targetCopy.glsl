// The console has one kind of memory: it may read depth as colours and colours as depth. TO_DEPTH tells which way, MULTISAMPLED
// how the source was drawn. Of many samples the nearest counts.
#extension GL_EXT_samplerless_texture_functions : require
#include "pixels.glsl"
#include "bindings.h"
#include "records.glsl"

#ifdef MULTISAMPLED
layout(constant_id = 0) const int sampleCount = 1;
layout(set = 0, binding = bindSource) uniform texture2DMS source;
#else
const int sampleCount = 1;
layout(set = 0, binding = bindSource) uniform texture2D source;
#endif
layout(push_constant) uniform Push { RenderTargetCopyCB push; };
#ifndef TO_DEPTH
layout(location = 0) out vec4 color;
#endif

float depthOf(vec4 texel)
{
#ifdef TO_DEPTH
    return decodeDepth(encodeRGBA16(texel, 0, push.usesHDR != 0));
#else
    return texel.r;
#endif
}

void main()
{
    float depth = 1;
    for (int i = 0; i < sampleCount; ++i) depth = min(depth, depthOf(texelFetch(source, ivec2(gl_FragCoord.xy), i)));
#ifdef TO_DEPTH
    gl_FragDepth = depth;
#else
    color = decodeRGBA16(encodeDepth(depth));
#endif
}
