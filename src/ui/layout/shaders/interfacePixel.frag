#version 460
layout(push_constant) uniform Constants { layout(offset = 8) uint kind; };
layout(binding = 0) uniform sampler filtering;
layout(binding = 1) uniform texture2D picture;

layout(location = 0) in vec4 tint;
layout(location = 1) in vec2 uv;
layout(location = 0) out vec4 result;

const uint straight = 0, coverage = 2;

// The result's colour is multiplied by its alpha.
void main()
{
    vec4 texel = texture(sampler2D(picture, filtering), uv);
    if (kind == straight) texel.rgb *= texel.a;
    if (kind == coverage) texel = texel.rrrr;
    result = uv.x < -0.5 ? tint : tint * texel;
}
