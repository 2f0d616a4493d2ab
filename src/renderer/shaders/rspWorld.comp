#version 460
#extension GL_GOOGLE_include_directive : require
#include "parts/bindings.h"
#include "parts/records.glsl"
#include "parts/vertices.glsl"

// Where vertices are in the world, where they look, and how far they have come since the frame that was drawn before.
layout(set = 0, binding = bindPrevWorldTransforms, std430) readonly buffer PrevTransforms { mat4 prevWorldTransforms[]; };
layout(set = 0, binding = bindWorldPositions, std430) writeonly buffer WorldPositions { vec4 worldPositions[]; };
layout(set = 0, binding = bindWorldNormals, std430) writeonly buffer WorldNormals { vec4 worldNormals[]; };
layout(set = 0, binding = bindWorldVelocities, std430) writeonly buffer WorldVelocities { vec4 worldVelocities[]; };

// By the inverse's transpose, but for its length. So it also holds for what is pressed flat, like shadows.
vec3 turn(vec3 normal, mat3 world)
{
    const mat3 cofactors = mat3(cross(world[1], world[2]), cross(world[2], world[0]), cross(world[0], world[1]));
    const vec3 turned = cofactors * normal * (determinant(world) < 0 ? -1 : 1);
    const float size = length(turned);
    return size > 0 ? turned / size : turned;
}

void main()
{
    if (gl_GlobalInvocationID.x >= push.vertexCount) return;
    const int vertex = int(push.vertexStart + gl_GlobalInvocationID.x);
    const uint index = fetch16(worldIndices, vertex);
    const vec4 now = worldTransforms[index] * positionAt(vertex, push.curFrameWeight);
    worldPositions[vertex] = now;
    worldNormals[vertex] = vec4(turn(normalAt(vertex), mat3(worldTransforms[index])), 1);
    worldVelocities[vertex] = now - prevWorldTransforms[index] * positionAt(vertex, push.prevFrameWeight);
}
