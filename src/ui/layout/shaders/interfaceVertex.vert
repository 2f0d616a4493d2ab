#version 460
layout(push_constant) uniform Constants { vec2 window; };

layout(location = 0) in vec2 position;
layout(location = 1) in vec4 color;
layout(location = 2) in vec2 texel;
layout(location = 0) out vec4 tint;
layout(location = 1) out vec2 uv;

void main()
{
    tint = vec4(color.rgb * color.a, color.a);
    uv = texel;
    gl_Position = vec4(position / window * 2 - 1, 0, 1);
}
