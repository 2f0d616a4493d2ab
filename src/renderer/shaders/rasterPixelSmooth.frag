#version 460
#extension GL_GOOGLE_include_directive : require
#define SPECIALIZED
#define SMOOTH
#include "rasterPixel.glsl"
#include "stateConstants.glsl"
