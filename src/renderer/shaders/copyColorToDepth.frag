#version 460
#extension GL_GOOGLE_include_directive : require
#define TO_DEPTH
#include "parts/targetCopy.glsl"
