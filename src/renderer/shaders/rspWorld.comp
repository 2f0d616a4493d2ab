#version 460
#extension GL_GOOGLE_include_directive : require
#include "records.glsl"

// Places, normals and motion of vertices in the world.
layout(local_size_x = 64) in;
layout(push_constant) uniform Push { RSPProcessCB push; };
layout(set = 0, binding = 1) uniform textureBuffer positions;
layout(set = 0, binding = 2) uniform textureBuffer velocities;
layout(set = 0, binding = 3) uniform itextureBuffer normals;
layout(set = 0, binding = 4) uniform utextureBuffer worldIndices;
layout(set = 0, binding = 5, std430) readonly buffer Transforms { mat4 transforms[]; };
layout(set = 0, binding = 6, std430) readonly buffer NormalTransforms { mat4 normalTransforms[]; };
layout(set = 0, binding = 7, std430) readonly buffer PreviousTransforms { mat4 previousTransforms[]; };
layout(set = 0, binding = 8, std430) writeonly buffer WorldPositions { vec4 worldPositions[]; };
layout(set = 0, binding = 9, std430) writeonly buffer WorldNormals { vec4 worldNormals[]; };
layout(set = 0, binding = 10, std430) writeonly buffer WorldVelocities { vec4 worldVelocities[]; };

#include "vertex.glsl"

void main()
{
    if (gl_GlobalInvocationID.x >= push.vertexCount) return;
    const int vertex = int(push.vertexStart + gl_GlobalInvocationID.x);
    const uint index = texelFetch(worldIndices, vertex).r;
    const vec4 now = transforms[index] * vec4(positionAt(vertex, push.curFrameWeight), 1);
    const vec4 before = previousTransforms[index] * vec4(positionAt(vertex, push.prevFrameWeight), 1);
    const vec3 normal = fetch3(normals, vertex * 4);
    worldPositions[vertex] = now;
    worldVelocities[vertex] = now - before;
    worldNormals[vertex] =
        vec4(normal == vec3(0) ? normal : normalize((normalTransforms[index] * vec4(normal, 0)).xyz), 1);
}
