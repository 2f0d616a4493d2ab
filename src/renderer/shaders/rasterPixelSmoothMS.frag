#version 460
#extension GL_GOOGLE_include_directive : require
#define SPECIALIZED
#define SMOOTH
#define MULTISAMPLED
#include "rasterPixel.glsl"
#include "stateConstants.glsl"
