// Shows the console's picture. PIXEL_SCALING gives sharp texels with smooth edges at any size.
#include "bindings.h"
#include "records.glsl"

layout(push_constant) uniform Push { VideoInterfaceCB push; };
layout(set = 0, binding = bindSource) uniform texture2D picture;
layout(set = 0, binding = bindOutputSampler) uniform sampler filtering;
layout(location = 0) in vec2 uv;
layout(location = 0) out vec4 color;

void main()
{
    vec2 texel = uv * push.videoResolution;
#ifdef PIXEL_SCALING
    const vec2 edge = floor(texel + 0.5);
    texel = clamp((texel - edge) / fwidth(texel) + edge, edge - 0.5, edge + 0.5);
#endif
    const vec2 halfTexel = 0.5 / push.textureResolution, end = push.videoResolution / push.textureResolution;
    const vec2 place = max(texel / push.textureResolution, push.upperLeft + halfTexel);
    const vec4 found = textureLod(sampler2D(picture, filtering), clamp(place, halfTexel, end - halfTexel), 0);
    const bool isInside = all(lessThan(place, end));
    color = vec4(isInside ? pow(found.rgb, vec3(push.gamma)) : vec3(0), 1);
}
