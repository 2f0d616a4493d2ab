#version 460
layout(push_constant) uniform Constants { vec2 window; };

layout(location = 0) in vec2 position;
layout(location = 1) in vec2 texel;
layout(location = 2) in vec4 color;
layout(location = 0) out vec2 uv;
layout(location = 1) out vec4 tint;

void main()
{
    uv = texel;
    tint = color;
    gl_Position = vec4(position / window * 2 - 1, 0, 1);
}
