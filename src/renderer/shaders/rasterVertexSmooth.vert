#version 460
#extension GL_GOOGLE_include_directive : require
#define SPECIALIZED
#define SMOOTH
#include "parts/rasterVertex.glsl"
#include "parts/stateConstants.glsl"
