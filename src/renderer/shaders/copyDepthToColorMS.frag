#version 460
#extension GL_GOOGLE_include_directive : require
#define MULTISAMPLED
#include "parts/targetCopy.glsl"
