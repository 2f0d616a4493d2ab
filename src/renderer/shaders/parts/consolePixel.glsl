// The console's picture, of which a pixel here may be only a part. Whoever includes this has draw.glsl.

// Counted from the picture's corner.
vec2 pixelPlace() { return floor(gl_FragCoord.xy) - vec2(framebuffer.horizontalMisalignment, 0); }
vec2 consolePixel() { return floor((pixelPlace() + 0.01) / framebuffer.resolutionScale); }

uint scramble(uint number)
{
    number = number * 747796405 + 2891336453u;
    number = (number >> (number >> 28) + 4 ^ number) * 277803737;
    return number >> 22 ^ number;
}

// From 0 to 1, other ones for each pixel, frame and channel.
float consoleNoise(uint channel)
{
    const uvec2 place = uvec2(ivec2(consolePixel()));
    return float(scramble(place.x + scramble(place.y + scramble(frame.frameCount * 4 + channel))) & 255) / 255;
}
