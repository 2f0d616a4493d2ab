// Gives a pixel the colour that the console would give it. MULTISAMPLED tells how the depth behind a decal was drawn. A
// shader that is SMOOTH gets no flat colour.
#include "draw.glsl"

layout(location = 3) in flat TileView firstView;
layout(location = 8) in flat TileView secondView;
#include "sampling.glsl"

#include "consolePixel.glsl"

#include "blender.glsl"
#include "combiner.glsl"

// With several samples a pixel's middle may lie outside its triangle, where colours and coordinates run wild. Only the steps
// from pixel to pixel must be taken there.
layout(location = 0) in centroid vec2 insideTexcoord;
layout(location = 1) in centroid vec4 smoothColor;
#ifdef SMOOTH
vec4 flatColor = smoothColor;
#else
layout(location = 2) in flat vec4 flatColor;
#endif
layout(location = 13) in vec2 middleTexcoord;

// A colour, its alpha, and its share of the picture in each channel. Where blending knows only one result, the alpha tells how
// much of the picture goes, by the smallest share: so light is added. Copies and fills keep their alpha, once they have their
// own shader.
layout(location = 0, index = 0) out vec4 pixelColor;
#ifdef ONE_SOURCE
void writePixel(vec3 color, float alpha, vec3 share)
{
    const bool isBlended = isGeneral || cycleType < CopyCycle;
    pixelColor = vec4(color * share, isBlended ? min(min(share.r, share.g), share.b) : alpha);
}
#else
layout(location = 0, index = 1) out vec4 pixelShare;
void writePixel(vec3 color, float alpha, vec3 share)
{
    pixelColor = vec4(color, alpha);
    if (isGeneral || blendsWithMemory()) pixelShare = vec4(share, 1);  // some GPUs draw fewer pixels at once with it
}
#endif

#ifdef MULTISAMPLED
layout(set = framebufferSetIndex, binding = bindBackgroundDepth) uniform texture2DMS backgroundDepth;
void coverSamples(uint count) { gl_SampleMask[0] = (1 << count) - 1; }
#else
layout(set = framebufferSetIndex, binding = bindBackgroundDepth) uniform texture2D backgroundDepth;
void coverSamples(uint count) {}
#endif

// Decals lie on a surface that was drawn before.
bool liesOnBackground(float slope)
{
    const float behind = texelFetch(backgroundDepth, ivec2(gl_FragCoord.xy), 0).r;
    const float tolerance = hasOneDepth ? rdp.primDepth.y : slope;
    return abs(gl_FragCoord.z - behind) <= max(tolerance, 1.0 / 16384);
}

// How many of a pixel's samples are covered, as far as its alpha decides that.
uint coveredSamples(float alpha)
{
    const uint samples = 1 << sampleCountShift;
    if (!alphaScalesCoverage) return samples;
    if (forcesBlend) return alpha * 16 < 1 ? 0 : samples;  // the blender makes soft edges
    return alpha * 8 < 1 ? 0 : max(uint(alpha * samples + 0.5), 1);  // the console has eight samples, and draws for one
}

bool passesAlphaCompare(float alpha)
{
    return !comparesAlpha || alpha >= (comparesWithNoise ? consoleNoise(1) : rdp.blendColor.a);
}

// What the debugger marks is tinted, and on its wish all that the general shader draws.
vec3 tint(vec3 color)
{
    const vec4 highlight = unpackUnorm4x8(indices[push.renderIndex].highlightColor).abgr;
    if (isGeneral && frame.viewUbershaders != 0) color = mix(color, vec3(1, 0, 0), 0.5);
    return mix(color, highlight.rgb, highlight.a);
}

void drawWhole(vec4 color)
{
    if (comparesAlpha && color.a == 0) discard;
    coverSamples(1 << sampleCountShift);
    writePixel(tint(color.rgb), color.a, vec3(1));
}

void drawPixel(vec4 color, float shadeAlpha, float slope)
{
    const uint covered = coveredSamples(color.a);
    if (alphaIsCoverage && !alphaScalesCoverage) color.a = 1;
    if (covered == 0 || !passesAlphaCompare(color.a) || (isDecal && !liesOnBackground(slope))) discard;
    coverSamples(covered);
    vec3 blended, share;
    blend(color.rgb, color.a, shadeAlpha, blended, share);
    writePixel(tint(blended), accumulatesCoverage ? 0 : 1, share);
}

void main()
{
    const vec2 dx = dFdx(middleTexcoord), dy = dFdy(middleTexcoord);
    vec2 texcoord = insideTexcoord, middle = middleTexcoord;
#ifdef MULTISAMPLED
    // The console reads a pixel's corner, which lies outside at a triangle's edge. What is mirrored begins in the middle.
    middle -= (push.screenScale.x > 0 ? dx + dy : dy) / 2;
    if (hasFlag(renderRect) || gl_SampleMaskIn[0] == (1 << (1 << sampleCountShift)) - 1) texcoord = middle;
#endif
    const float slope = (abs(dFdx(gl_FragCoord.z)) + abs(dFdy(gl_FragCoord.z))) * framebuffer.resolutionScale.y;
    if (isGeneral && hasFlag(renderCulling) && gl_FrontFacing && cycleType != CopyCycle) discard;

    // Pictures on the screen may keep the console's resolution: then all of a console pixel reads what its corner reads.
    vec2 coarse = texcoord;
    if (!hasFlag(renderUpscale)) {
        const vec2 pixel = floor(gl_FragCoord.xy) - vec2(push.rectLeft, 0) + 0.01;
        const vec2 inside = floor(mod(pixel, vec2(push.pixelWidth, framebuffer.resolutionScale.y)));
        coarse = middle - dx * inside.x - dy * inside.y;
    }

    const Detail detail = chooseDetail(dx, dy);
    lodFraction = detail.fraction;
    vec4 texels[2] = {vec4(0), vec4(0)};
    const int texelCount = hasFlag(renderUsesTexel1) ? 2 : hasFlag(renderUsesTexel0) ? 1 : 0;
    REPEAT(i, texelCount, 2) texels[i] = sampleTile(detail.tiles[i], texcoord, coarse, dx, dy);
    const vec4 shade = hasFlag(renderSmoothShading) ? smoothColor : flatColor;

    if (cycleType == CopyCycle) drawWhole(texels[0]);
    else if (cycleType == FillCycle) drawWhole(rdp.primColor);
    else drawPixel(combine(texels[0], texels[1], shade), shade.a, slope);
}
