#version 460
#extension GL_GOOGLE_include_directive : require
#define COMPARE
#include "parts/upload.glsl"
