#version 460
#extension GL_GOOGLE_include_directive : require
#include "parts/bindings.h"
#include "parts/records.glsl"
#include "parts/vertices.glsl"

// What the console's signal processor does with vertices: it moves, lights and fogs them, and makes texture coordinates.
layout(set = 0, binding = bindTexcoords, std430) readonly buffer Texcoords { float texcoords[]; };
layout(set = 0, binding = bindTexcoordVelocities, std430) readonly buffer TexcoordVelocities { float texcoordVelocities[]; };
layout(set = 0, binding = bindViewProjIndices, std430) readonly buffer ViewProjIndices { uint viewProjIndices[]; };
layout(set = 0, binding = bindFogIndices, std430) readonly buffer FogIndices { uint fogIndices[]; };
layout(set = 0, binding = bindLightIndices, std430) readonly buffer LightIndices { uint lightIndices[]; };
layout(set = 0, binding = bindLightCounts, std430) readonly buffer LightCounts { uint lightCounts[]; };
layout(set = 0, binding = bindLookAtIndices, std430) readonly buffer LookAtIndices { uint lookAtIndices[]; };
layout(set = 0, binding = bindViewports, std430) readonly buffer Viewports { RSPViewport viewports[]; };
layout(set = 0, binding = bindFogs, std430) readonly buffer Fogs { RSPFog fogs[]; };
layout(set = 0, binding = bindLights, std430) readonly buffer Lights { RSPLight lights[]; };
layout(set = 0, binding = bindLookAts, std430) readonly buffer LookAts { RSPLookAt lookAts[]; };
layout(set = 0, binding = bindViewProjTransforms, std430) readonly buffer ViewProjTransforms { mat4 viewProjTransforms[]; };
layout(set = 0, binding = bindScreenPositions, std430) writeonly buffer ScreenPositions { vec4 screenPositions[]; };
layout(set = 0, binding = bindScreenTexcoords, std430) writeonly buffer ScreenTexcoords { vec2 screenTexcoords[]; };
layout(set = 0, binding = bindScreenColors, std430) writeonly buffer ScreenColors { vec4 screenColors[]; };

// A matrix holds rows where GLSL expects columns, so this turns a direction into the model's own space.
vec3 toModel(vec3 direction, mat4 world)
{
    const vec3 result = (vec4(direction, 0) * world).xyz;
    const float size = length(result);
    return size > 0 ? result / size : result;
}

vec3 shineFrom(RSPLight light, vec3 position, vec3 normal, mat4 world)
{
    if (light.kc == 0) return light.col * max(dot(normal, toModel(light.posDir, world)), 0);

    const vec3 delta = light.posDir - (world * vec4(position, 1)).xyz;
    const float distance = sqrt(dot(delta, delta) + delta.z * delta.z);  // As the game does: z counts twice.
    const vec3 direction = distance > 0 ? delta / distance : vec3(0);
    const float share = clamp(dot(normal, (vec4(direction, 0) * world).xyz) * 4, 0, 1);
    const float strength = 1 / (0.5 + light.kc * 0.0625 + light.kl * (1.0 / 32768) * distance +
                                light.kq * (1.0 / 524288) * distance * distance);
    return light.col * share * fract(strength);  // As the game does: it wraps at 1.
}

vec3 lit(int vertex, vec3 position, vec3 normal, mat4 world)
{
    const uint count = fetch8(lightCounts, vertex);
    if (count == 0) return unpackUnorm4x8(colors[vertex]).rgb;
    const uint first = fetch16(lightIndices, vertex), ambient = first + count - 1;
    vec3 sum = lights[ambient].col;
    for (uint i = first; i < ambient; ++i) sum += shineFrom(lights[i], position, normal, world);
    return min(sum, 1);
}

vec2 texcoord(int vertex, vec3 normal, mat4 world)
{
    const vec2 given = fetch2(texcoords, vertex * 2);
    const uint lookAt = fetch16(lookAtIndices, vertex);
    if ((lookAt & 1) == 0) return given - fetch2(texcoordVelocities, vertex * 2) * (1 - push.curFrameWeight);

    const RSPLookAt axes = lookAts[lookAt >> 2];
    const vec2 cosines = clamp(vec2(dot(normal, toModel(axes.x, world)), dot(normal, toModel(axes.y, world))), -1, 1);
    const bool isLinear = (lookAt & 2) != 0;
    return given * (1.0 / 65536) * (isLinear ? acos(-cosines) * 325.94932 : (cosines + 1) * 512);
}

float alpha(int vertex, vec4 clip)
{
    const uint fog = fetch16(fogIndices, vertex);
    if (fog == 0) return unpackUnorm4x8(colors[vertex]).a;
    return clamp((max(clip.z, 0) / clip.w * fogs[fog - 1].mul + fogs[fog - 1].offset) / 255, 0, 1);
}

void main()
{
    if (gl_GlobalInvocationID.x >= push.vertexCount) return;
    const int vertex = int(push.vertexStart + gl_GlobalInvocationID.x);
    const uint viewProj = fetch16(viewProjIndices, vertex);
    const mat4 world = worldTransforms[fetch16(worldIndices, vertex)];
    const vec3 normal = normalAt(vertex) * (1.0 / 127), position = fetch3(positions, vertex * 3);

    vec4 clip = viewProjTransforms[viewProj] * (world * positionAt(vertex, push.curFrameWeight));
    if (clip.w == 0) clip.w = 0.000001;
    screenColors[vertex] = vec4(lit(vertex, position, normal, world), alpha(vertex, clip));
    screenTexcoords[vertex] = texcoord(vertex, normal, world);

    const RSPViewport viewport = viewports[viewProj];
    const vec3 screen = vec3(clip.x, -clip.y, clip.z) / clip.w * viewport.scale + viewport.translate;
    screenPositions[vertex] = vec4(screen, clip.w);
}
