#version 460
#extension GL_GOOGLE_include_directive : require
#define PIXEL_SCALING
#include "parts/videoInterface.glsl"
