#version 460
layout(location = 0) out vec2 uv;

// Three vertices cover the whole target.
void main()
{
    uv = vec2(gl_VertexIndex == 2 ? 2 : 0, gl_VertexIndex == 1 ? 2 : 0);
    gl_Position = vec4(uv * 2 - 1, 1, 1);
}
