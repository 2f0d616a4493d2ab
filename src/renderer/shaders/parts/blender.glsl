// The blender computes p * a + m * b, once or twice. One of its colours is what memory holds, which only the GPU's own blending
// knows: so the result is kept as a colour, and how much of the memory's is added to it.

struct Blend {
    vec3 color;
    float memory;
};

Blend blendSource(Blend pixel, uint code)
{
    switch (code) {
    case 0: return pixel;
    case 1: return Blend(vec3(0), 1);
    case 2: return Blend(rdp.blendColor.rgb, 0);
    }
    return Blend(rdp.fogColor.rgb, 0);
}

// `first` is where the setting of p lies in the other mode. Those of a, m and b follow, four bits apart.
Blend blendOnce(Blend pixel, float alpha, float shadeAlpha, int first)
{
    const uint weight = state.omL >> first - 4 & 3, otherWeight = state.omL >> first - 12 & 3;
    const float a = weight == 0 ? alpha : weight == 1 ? rdp.fogColor.a : weight == 2 ? shadeAlpha : 0;
    const float b = otherWeight == 0 ? 1 - a : otherWeight == 3 ? 0 : 1;  // what was drawn before counts as fully covered
    const Blend p = blendSource(pixel, state.omL >> first & 3), m = blendSource(pixel, state.omL >> first - 8 & 3);
    return Blend(p.color * a + m.color * b, p.memory * a + m.memory * b);
}

bool showsMemory(int first)
{
    const uint p = state.omL >> first & 3, a = state.omL >> first - 4 & 3, m = state.omL >> first - 8 & 3,
               b = state.omL >> first - 12 & 3;
    return (p == 1 && a != 3) || (m == 1 && b != 3);
}

// The pipeline's blending is switched by the same rule.
bool blendsWithMemory()
{
    if (cycleType == CopyCycle) return false;
    const int last = hasTwoCycles ? 28 : 30;
    return (hasTwoCycles && showsMemory(30)) || (forcesBlend ? showsMemory(last) : (state.omL >> last & 3) == 1);
}

// Gives a colour and its share of the picture, of which the memory's colour has the rest. Where both together would need more
// than everything, as when light is added, the colour takes what it needs.
void blend(vec3 color, float alpha, float shadeAlpha, out vec3 result, out vec3 share)
{
    Blend pixel = Blend(color, 0);
    if (hasTwoCycles) pixel = blendOnce(pixel, alpha, shadeAlpha, 30);
    const int last = hasTwoCycles ? 28 : 30;
    pixel = forcesBlend ? blendOnce(pixel, alpha, shadeAlpha, last) : blendSource(pixel, state.omL >> last & 3);
    share = clamp(max(vec3(1 - pixel.memory), pixel.color), 0, 1);
    result = pixel.color / max(share, 1.0 / 65536);
}
