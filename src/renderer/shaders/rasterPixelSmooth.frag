#version 460
#extension GL_GOOGLE_include_directive : require
#define SPECIALIZED
#define SMOOTH
#include "parts/rasterPixel.glsl"
#include "parts/stateConstants.glsl"
