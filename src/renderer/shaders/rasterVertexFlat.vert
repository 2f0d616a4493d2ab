#version 460
#extension GL_GOOGLE_include_directive : require
#define SPECIALIZED
#include "rasterVertex.glsl"
#include "stateConstants.glsl"
