#version 460
#extension GL_EXT_samplerless_texture_functions : require
layout(local_size_x = 8, local_size_y = 8) in;
layout(push_constant) uniform Push { int level, width; };
layout(set = 0, binding = 1) uniform texture2D source;
layout(set = 0, binding = 2, std430) buffer Result { uint result[]; };

void main()
{
    const ivec2 place = ivec2(gl_GlobalInvocationID.xy);
    if (any(greaterThanEqual(place, textureSize(source, level)))) return;
    result[place.y * width + place.x] = packUnorm4x8(texelFetch(source, place, level));
}
