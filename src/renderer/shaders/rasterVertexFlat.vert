#version 460
#extension GL_GOOGLE_include_directive : require
#define SPECIALIZED
#include "parts/rasterVertex.glsl"
#include "parts/stateConstants.glsl"
