#version 460
#extension GL_GOOGLE_include_directive : require
#define DEPTH
#include "parts/readback.glsl"
