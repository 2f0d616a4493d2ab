#version 460
#extension GL_GOOGLE_include_directive : require
#include "parts/draw.glsl"
#include "parts/pixels.glsl"

#include "parts/consolePixel.glsl"

// The console adds noise before a colour loses its lowest three bits. Here it is drawn over what has all of them: first what
// makes the picture brighter, then what makes it darker, or only that.
layout(constant_id = 0) const int pass = 0;
const int Add = 0, Subtract = 1, SubtractOnly = 2;

layout(location = 0) out vec4 pixelColor;

void main()
{
    const vec3 noise = vec3(consoleNoise(1), consoleNoise(2), consoleNoise(3)) * 7 / 255 * frame.ditherNoiseStrength;
    const float middle = 3.5 / 255 * frame.ditherNoiseStrength;
    pixelColor = vec4(pass == Add ? noise - middle : pass == Subtract ? middle - noise : noise, 0);
}
