// What all passes over the vertices of a workload read.
layout(local_size_x = 64) in;
layout(push_constant) uniform Push { RSPProcessCB push; };
layout(set = 0, binding = bindPositions, std430) readonly buffer Positions { float positions[]; };
layout(set = 0, binding = bindVelocities, std430) readonly buffer Velocities { float velocities[]; };
layout(set = 0, binding = bindColors, std430) readonly buffer Colors { uint colors[]; };
layout(set = 0, binding = bindWorldIndices, std430) readonly buffer WorldIndices { uint worldIndices[]; };
layout(set = 0, binding = bindWorldTransforms, std430) readonly buffer WorldTransforms { mat4 worldTransforms[]; };

// Vertices lie number by number in their buffers, several small numbers in a word. GPUs may see no more than 65,536 numbers in a
// buffer that has a format, and a race of four has more.
#define fetch2(numbers, place) vec2(numbers[place], numbers[place + 1])
#define fetch3(numbers, place) vec3(fetch2(numbers, place), numbers[place + 2])
#define fetch16(words, place) bitfieldExtract(words[place / 2], place % 2 * 16, 16)
#define fetch8(words, place) bitfieldExtract(words[place / 4], place % 4 * 8, 8)

// In the model, at a frame between the game's last two.
vec4 positionAt(int vertex, float frameWeight)
{
    return vec4(fetch3(positions, vertex * 3) - fetch3(velocities, vertex * 3) * (1 - frameWeight), 1);
}

// It stands in the place of the colour, where there is light.
vec3 normalAt(int vertex)
{
    const int packed = int(colors[vertex]);
    return vec3(ivec3(packed << 24, packed << 16, packed << 8) >> 24);
}
