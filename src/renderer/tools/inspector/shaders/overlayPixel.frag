#version 460
layout(binding = 0) uniform sampler filtering;
layout(binding = 1) uniform texture2D letters;

layout(location = 0) in vec2 uv;
layout(location = 1) in vec4 tint;
layout(location = 0) out vec4 result;

void main() { result = vec4(tint.rgb, tint.a * texture(sampler2D(letters, filtering), uv).r); }
