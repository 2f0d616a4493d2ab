#version 460
#extension GL_GOOGLE_include_directive : require
#define SPECIALIZED
#define SMOOTH
#include "rasterVertex.glsl"
#include "stateConstants.glsl"
