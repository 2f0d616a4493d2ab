// What a draw call's textures give for a pixel. Places are counted in texels from the tile's corner, where the middle of the
// first texel lies.
#extension GL_EXT_samplerless_texture_functions : require

layout(set = tileSetIndex, binding = bindTileTextures + 0) uniform texture2D texture0;
layout(set = tileSetIndex, binding = bindTileTextures + 1) uniform texture2D texture1;
layout(set = tileSetIndex, binding = bindTileTextures + 2) uniform texture2D texture2;
layout(set = tileSetIndex, binding = bindTileTextures + 3) uniform texture2D texture3;
layout(set = tileSetIndex, binding = bindTileTextures + 4) uniform texture2D texture4;
layout(set = tileSetIndex, binding = bindTileTextures + 5) uniform texture2D texture5;
layout(set = tileSetIndex, binding = bindTileTextures + 6) uniform texture2D texture6;
layout(set = tileSetIndex, binding = bindTileTextures + 7) uniform texture2D texture7;
layout(set = tileSetIndex, binding = bindTileSamplers + 0) uniform sampler sampler0;
layout(set = tileSetIndex, binding = bindTileSamplers + 1) uniform sampler sampler1;
layout(set = tileSetIndex, binding = bindTileSamplers + 2) uniform sampler sampler2;
layout(set = tileSetIndex, binding = bindTileSamplers + 3) uniform sampler sampler3;
layout(set = tileSetIndex, binding = bindTileSamplers + 4) uniform sampler sampler4;
layout(set = tileSetIndex, binding = bindTileSamplers + 5) uniform sampler sampler5;
layout(set = tileSetIndex, binding = bindTileSamplers + 6) uniform sampler sampler6;
layout(set = tileSetIndex, binding = bindTileSamplers + 7) uniform sampler sampler7;
layout(set = tmemSetIndex, binding = bindTmemPool, std430) readonly buffer TmemPool { uint tmemPool[]; };

uint tmemSlot;  // whose 4096 bytes are read
uint tmemByte(uint place) { return tmemPool[tmemSlot * 1024 + place / 4] >> place % 4 * 8 & 255; }
#include "tmem.glsl"

struct Texture {
    uint number;  // among those of the draw call
    TileView view;
    uvec2 addressing;
    uint nativeSampler;
};

Texture findTexture(uint number)
{
    Texture found = Texture(number, hasTextureLod ? viewTile(number) : number == 0 ? firstView : secondView, uvec2(0), 0);
    if (hasFlag(renderDynamicTiles)) {
        const RDPTile tile = tiles[findTile(number)];
        found.addressing = uvec2(tile.cms, tile.cmt);
        found.nativeSampler = tile.nativeSampler;
    } else if (number == 0) {
        found.addressing = uvec2(state.flags >> renderTile0AddressS, state.flags >> renderTile0AddressT) & 3;
        found.nativeSampler = state.flags >> renderTile0NativeSampler & 15;
    } else {
        found.addressing = uvec2(state.flags >> renderTile1AddressS, state.flags >> renderTile1AddressT) & 3;
        found.nativeSampler = state.flags >> renderTile1NativeSampler & 15;
    }
    return found;
}

vec4 fetchTexture(uint number, ivec2 place)
{
    switch (number) {
    case 0: return texelFetch(texture0, place, 0);
    case 1: return texelFetch(texture1, place, 0);
    case 2: return texelFetch(texture2, place, 0);
    case 3: return texelFetch(texture3, place, 0);
    case 4: return texelFetch(texture4, place, 0);
    case 5: return texelFetch(texture5, place, 0);
    case 6: return texelFetch(texture6, place, 0);
    }
    return texelFetch(texture7, place, 0);
}

vec4 sampleTexture(uint number, vec2 place, vec2 dx, vec2 dy)
{
    switch (number) {
    case 0: return textureGrad(sampler2D(texture0, sampler0), place, dx, dy);
    case 1: return textureGrad(sampler2D(texture1, sampler1), place, dx, dy);
    case 2: return textureGrad(sampler2D(texture2, sampler2), place, dx, dy);
    case 3: return textureGrad(sampler2D(texture3, sampler3), place, dx, dy);
    case 4: return textureGrad(sampler2D(texture4, sampler4), place, dx, dy);
    case 5: return textureGrad(sampler2D(texture5, sampler5), place, dx, dy);
    case 6: return textureGrad(sampler2D(texture6, sampler6), place, dx, dy);
    }
    return textureGrad(sampler2D(texture7, sampler7), place, dx, dy);
}

// A tile repeats after a number of texels, perhaps turned around each time.
ivec2 repeatTexels(ivec2 texels, float period, uint addressing)
{
    if (period == 0) return texels;
    const vec2 turns = floor((vec2(texels) + 0.5) / period), places = vec2(texels) - turns * period;
    if ((addressing & addressMirror) == 0) return ivec2(places);
    const bvec2 isTurned = equal(fract(turns / 2), vec2(0.5));
    return ivec2(mix(places, period - 1 - places, isTurned));
}

vec4 fetchTexel(Texture source, ivec2 texel)
{
    const uvec2 place = (uvec2(texel) & source.view.texels.xy) + source.view.texels.zw;
    if (hasFlag(renderRawTmem) && (source.view.kind.x & tileRawTmem) != 0) {
        const RDPTile tile = tiles[findTile(source.number)];
        tmemSlot = gpuTiles[findTile(source.number)].textureIndex;
        return decodeTexel(TmemPicture(tile.fmt, tile.siz, tile.address, tile.stride, paletteFormat, tile.palette), place);
    }
    vec4 color = fetchTexture(source.number, ivec2(place));
    if ((source.view.kind.x & tileAlphaIsCoverage) != 0) color.a = encodeAlphaBit(color.a, hasFlag(renderHighPrecisionColor));
    return color;
}

// What four texels, the second to the right of the first and two below, give to a place between them. Three are enough for the
// console: those of the half of the square that the place lies in.
vec4 weighTexels(vec2 part)
{
    const uint Average = 3;
    if (hasFlag(renderLinearFiltering) || textureFilter == Average)
        return vec4(1 - part.x, part.x, 1 - part.x, part.x) * vec4(vec2(1 - part.y), vec2(part.y));
    const float beyond = part.x + part.y - 1;
    return beyond < 0 ? vec4(-beyond, part.x, part.y, 0) : vec4(0, 1 - part.y, 1 - part.x, beyond);
}

// Video has a brightness for each texel, and for each two a colour: the even one holds half of it, the odd one the rest.
vec4 convertVideo(float brightness, vec2 tone)
{
    const vec4 k = (vec4(convertK(0), convertK(1), convertK(2), convertK(3)) * 2 + 1) / 256;
    tone -= 128 / 255.0;
    return vec4(brightness + vec3(k.x * tone.y, k.y * tone.x + k.z * tone.y, k.w * tone.x), 1);
}

vec4 mixTexels(Texture source, ivec2 texel, vec2 part)
{
    const ivec2 columns = repeatTexels(texel.x + ivec2(0, 1), source.view.limits.z, source.addressing.x);
    const ivec2 rows = repeatTexels(texel.y + ivec2(0, 1), source.view.limits.w, source.addressing.y);
    const uint YUV = 1;
    const bool isVideo = convertsColors && source.view.kind.y == YUV;
    const vec4 weights = filtersTexture ? weighTexels(part) : vec4(1, 0, 0, 0);
    vec4 sum = vec4(0);
    vec2 tone = vec2(0);
    REPEAT(i, filtersTexture ? 4 : convertsColors ? 2 : 1, 4) {
        const int column = columns[i & 1];
        const vec4 color = fetchTexel(source, ivec2(column, rows[i >> 1]));
        sum += weights[i] * color;
        if (i < 2) tone[column & 1] = color.r;
    }
    return isVideo ? convertVideo(sum.g, tone) : sum;
}

// A texture that is finer than the game's own is there to be seen, so it is never read at the coarse coordinate.
vec4 sampleTile(uint number, vec2 fine, vec2 coarse, vec2 dx, vec2 dy)
{
    const Texture source = findTexture(number);
    const TileView view = source.view;
    vec2 place = ((view.kind.x & tileHighResolution) != 0 ? fine : coarse) * view.place.xy + view.place.zw;

    // The GPU's own filter is faster, and has mipmaps. The general shader does without: drivers may make a variant of it for
    // each combination of samplers, which takes long.
    const bool hasSampler = !isGeneral && source.nativeSampler != 0 && (view.kind.x & tileRawTmem) == 0;
    if (hasSampler && filtersTexture && (hasFlag(renderLinearFiltering) || (view.kind.x & tileHasMipmaps) != 0))
        return sampleTexture(number, (place + 0.5) / view.size, dx * view.place.xy / view.size, dy * view.place.xy / view.size);

    const bvec2 isClamped = notEqual(source.addressing & addressClamp, uvec2(0));
    place = mix(place, clamp(place, vec2(0), view.limits.xy), isClamped);

    const vec2 texel = floor(place);
    return mixTexels(source, ivec2(texel), place - texel);
}

// Distant surfaces have smaller textures. The fraction tells how far a pixel is on its way from the first to the second.
struct Detail {
    uvec2 tiles;
    float fraction;
};

Detail chooseDetail(vec2 dx, vec2 dy)
{
    const vec2 steps = max(abs(dx), abs(dy)) * (hasFlag(renderScaleLod) ? vec2(1) : framebuffer.resolutionScale);
    const float texels = max(max(steps.x, steps.y), rdp.primLOD.y);
    const bool isMagnified = texels < 1;
    const uint lastTile = max(indices[push.renderIndex].rdpTileCount, 1) - 1;
    const uint last = hasTextureLod && hasDetailTexture ? max(lastTile, 1) - 1 : lastTile;
    const uint level = isMagnified ? 0 : min(uint(log2(texels)), last);
    float fraction = level == last ? 1 : texels / exp2(level) - 1;
    if (isMagnified && hasDetailTexture) fraction = texels;
    else if (isMagnified && !sharpensTexture && level != last) fraction = 0;

    if (!hasTextureLod) return Detail(uvec2(0, hasTwoCycles ? 1 : 0), fraction);
    uvec2 tiles = uvec2(level, level + 1);
    if (hasDetailTexture && !isMagnified) tiles += 1;  // the first one is for what is near
    else if (isMagnified && !sharpensTexture && !hasDetailTexture) tiles.y = 0;
    return Detail(min(tiles, lastTile), fraction);
}
