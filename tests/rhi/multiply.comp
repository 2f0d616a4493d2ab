#version 460
layout(local_size_x = 64) in;
layout(constant_id = 3) const uint factor = 1;
layout(push_constant) uniform Push { uint count, offset; };
layout(set = 0, binding = 1) uniform utextureBuffer source;
layout(set = 0, binding = 2, std430) buffer Result { uint result[]; };

void main()
{
    const uint i = gl_GlobalInvocationID.x;
    if (i < count) result[i] = texelFetch(source, int(i)).r * factor + offset;
}
