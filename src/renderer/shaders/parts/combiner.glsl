// The colour combiner computes (a - b) * c + d, once or twice, for colour and alpha.

// What goes in, by the codes that its settings have for it: the first cycle's result, two texels, the primitive's colour, the
// vertices', the environment's, one and zero. Some settings have something else for the last two, and further codes.
vec4 sources[8];
float lodFraction;

vec3 chooseColor(uint code, vec3 sixth, vec3 seventh)
{
    return code < 6 ? sources[code].rgb : code == 6 ? sixth : code == 7 ? seventh : vec3(0);
}

vec3 chooseFactor(uint code)
{
    if (code < 6) return sources[code].rgb;
    if (code == 6) return rdp.keyScale;
    if (code < 13) return sources[code - 7].aaa;
    return vec3(code == 13 ? lodFraction : code == 14 ? rdp.primLOD.x : code == 15 ? convertK(5) / 255.0 : 0);
}

vec4 combineOnce(uvec4 color, uvec4 alpha)
{
    const vec4 a = vec4(chooseColor(color.x, vec3(1), vec3(consoleNoise(0))), sources[alpha.x].a);
    const vec4 b = vec4(chooseColor(color.y, rdp.keyCenter, vec3(convertK(4) / 255.0)), sources[alpha.y].a);
    const vec4 c = vec4(chooseFactor(color.z), alpha.z == 0 ? lodFraction : alpha.z == 6 ? rdp.primLOD.x : sources[alpha.z].a);
    const vec4 d = vec4(sources[color.w].rgb, sources[alpha.w].a);
    // The console's nine bits hold numbers from -0.5 to 1.5. Games live with what happens beyond.
    return fract(((a - b) * c + d + 0.5) / 2) * 2 - 0.5;
}

// One cycle uses the settings of the second. For two, the textures have changed places there.
vec4 combine(vec4 texel0, vec4 texel1, vec4 shade)
{
    const uint low = state.ccL, high = state.ccH;
    sources = vec4[](vec4(0), texel0, texel1, rdp.primColor, shade, rdp.envColor, vec4(1), vec4(0));
    if (hasTwoCycles) {
        sources[0] = combineOnce(uvec4(low >> 20 & 15, high >> 28, low >> 15 & 31, high >> 15 & 7),
                                 uvec4(low >> 12 & 7, high >> 12 & 7, low >> 9 & 7, high >> 9 & 7));
        sources[1] = texel1;
        sources[2] = texel0;
    }
    return clamp(combineOnce(uvec4(low >> 5 & 15, high >> 24 & 15, low & 31, high >> 6 & 7),
                             uvec4(high >> 21 & 7, high >> 3 & 7, high >> 18 & 7, high & 7)),
                 0, 1);
}
