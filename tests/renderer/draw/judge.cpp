/*
 * Works out in doubles the colour that one pixel of a draw call gets, or nothing when a test
 * rejects it. The pixel goes through draw: choose_detail picks two tiles and a fraction, sample
 * reads the tiles, combine_once runs once or twice over the results, and blend mixes the outcome
 * with what the memory holds. The settings for these steps are cut out of the mode words by field.
 * No state is kept between calls, so a result depends on the call and the pixel alone.
 */
#include "tests/renderer/draw/judge.h"

#include "renderer/record/workload.h"

#include <algorithm>
#include <cmath>

namespace judge {

using Vantor::Cycle;
using Vantor::OtherMode;
using Vantor::RDPParams;

static Color operator+(const Color& a, const Color& b) { return {a[0] + b[0], a[1] + b[1], a[2] + b[2], a[3] + b[3]}; }
static Color operator*(const Color& a, double b) { return {a[0] * b, a[1] * b, a[2] * b, a[3] * b}; }
static Color widen(const Vantor::Float4& color) { return {color[0], color[1], color[2], color[3]}; }

// Bits count from the lowest: field(0x3000, 12, 2) shifts down to 3 and masks with 3, which gives
// 3. The number of bits must stay below 32, or the shift of 1u is undefined.
static uint32_t field(uint32_t word, int first, int bits) { return word >> first & ((1u << bits) - 1); }

namespace {

// How a texture goes on beyond its edges, in one direction.
struct Axis {
    double scale, start, end;  // in quarters of a texel
    int period;
    uint32_t mode;

    // Both ends are rounded down to whole texels before they are subtracted: from 2 to 126
    // quarters this gives 31 - 0 = 31. An end before the start counts as a tile of one texel.
    int last() const { return std::max(int(std::floor(end / 4) - std::floor(start / 4)), 0); }

    // Texels from the tile's corner.
    double place(double texcoord) const
    {
        const double place = texcoord * scale - start / 4;
        return mode & Vantor::addressClamp ? std::clamp(place, 0.0, double(last())) : place;
    }
    int texel(int place) const
    {
        if (!period) return std::min(place, last());
        // The mask acts as a remainder only if the period is a power of two. It also brings places
        // below zero into range: with a period of 32, -1 becomes 31. When mirrored, odd repeats
        // run backwards, so that place 33 gives 31 - 1 = 30.
        const int inside = place & (period - 1);
        return mode & Vantor::addressMirror && place & period ? period - 1 - inside : inside;
    }
};

}

static Color sample(const Tile& tile, const DrawCall& call, const std::array<double, 2>& texcoord)
{
    const Vantor::RDPTile& t = tile.tile;
    const Axis s{t.shifts, t.uls, t.lrs, t.masks, uint32_t(t.cms)}, r{t.shiftt, t.ult, t.lrt, t.maskt, uint32_t(t.cmt)};
    const double x = s.place(texcoord[0]), y = r.place(texcoord[1]);
    const int left = int(std::floor(x)), top = int(std::floor(y));
    const double right = x - left, down = y - top;
    // Neighbours wrap or mirror one by one, so a texel at one edge may mix with one from the
    // opposite edge. The index isn't checked: the picture must be at least as large as the period.
    const auto at = [&](int i, int j) {
        const auto& texel = tile.picture->texels[size_t(r.texel(top + j) * tile.picture->width + s.texel(left + i))];
        return Color{double(texel[0]), double(texel[1]), double(texel[2]), double(texel[3])} * (1 / 255.0);
    };
    enum { Point, Average = 3 };
    const uint32_t filter = field(call.state.omH, 12, 2);
    if (filter == Point || OtherMode{0, call.state.omH}.cycle() == Cycle::Copy) return at(0, 0);
    if (call.state.flags & Vantor::renderLinearFiltering || filter == Average)
        return (at(0, 0) * (1 - right) + at(1, 0) * right) * (1 - down) + (at(0, 1) * (1 - right) + at(1, 1) * right) * down;
    // The plane through the three texels next to the place.
    if (right + down < 1) return at(0, 0) + (at(1, 0) + at(0, 0) * -1) * right + (at(0, 1) + at(0, 0) * -1) * down;
    // Beyond the diagonal the plane starts from the opposite texel. With right at 0.75 and down at
    // 0.5 it takes a quarter of at(1, 1), a quarter of at(0, 1) and half of at(1, 0). On the
    // diagonal both planes agree, so there is no seam.
    return at(1, 1) + (at(0, 1) + at(1, 1) * -1) * (1 - right) + (at(1, 0) + at(1, 1) * -1) * (1 - down);
}

namespace {

// Two indices into the call's tiles, and the fraction that the combiner can read to mix them. It
// is negative when a near texture is sharpened, which carries the mix past the first tile.
struct Detail {
    size_t first, second;
    double fraction;
};

}

// The console takes the greater step over the texture, and halves its size until that is less than two texels.
static Detail choose_detail(const DrawCall& call, const Pixel& pixel)
{
    const bool hasLod = field(call.state.omH, 16, 1), sharpens = field(call.state.omH, 17, 1),
               hasDetail = field(call.state.omH, 18, 1);
    // With a detail texture, tile 0 lies before the levels, so there is one level fewer than there
    // are tiles.
    const size_t lastTile = call.tiles.size() - 1, last = hasLod && hasDetail ? lastTile - 1 : lastTile;
    double step = call.parameters.primLOD[1];
    for (const double size : {pixel.stepX[0], pixel.stepX[1], pixel.stepY[0], pixel.stepY[1]})
        step = std::max(step, std::abs(size));

    const bool isNear = step < 1;
    size_t level = 0;
    // Given enough tiles, a step of 5 goes to 2.5 and then 1.25 at level 2. That leaves a fraction
    // of 0.25 between tiles 2 and 3, or 3 and 4 with a detail texture.
    while (level < last && step >= 2) {
        step /= 2;
        ++level;
    }
    const bool isLast = level == last;
    double fraction = isLast ? 1 : step - 1;
    // A step below 1 enlarges the texture. Detail then mixes tiles 0 and 1 by the step itself.
    // Sharpening keeps step - 1, such as -0.6 for 0.4, unless there is no further level.
    if (isNear && hasDetail) fraction = step;
    else if (isNear && !sharpens && !isLast) fraction = 0;

    // Here the step doesn't move the tiles, but the fraction still goes along, as the combiner may
    // read it.
    if (!hasLod) return {0, OtherMode{0, call.state.omH}.cycle() == Cycle::Two ? std::min<size_t>(1, lastTile) : 0, fraction};
    const size_t first = hasDetail && !isNear ? level + 1 : level;
    const size_t second = isNear && !sharpens && !hasDetail ? first : first + 1;
    return {std::min(first, lastTile), std::min(second, lastTile), fraction};
}

// All that can go into the combiner, and what its codes mean. Those that are not named mean zero.
enum Source : uint8_t {
    // Zero must stay first, since the tables below leave their unnamed codes at 0. Combined to
    // Env, and CombinedA to EnvA, must keep the order of the colours in combine_once, which fills
    // both runs by adding an index.
    Zero,
    Combined,
    Texel0,
    Texel1,
    Prim,
    Shade,
    Env,
    CombinedA,
    Texel0A,
    Texel1A,
    PrimA,
    ShadeA,
    EnvA,
    KeyCenter,
    KeyScale,
    LodFraction,
    PrimLodFraction,
    Noise,
    K4,
    K5,
    One,
    SourceCount
};
constexpr Source color_a[16] = {Combined, Texel0, Texel1, Prim, Shade, Env, One, Noise};
constexpr Source color_b[16] = {Combined, Texel0, Texel1, Prim, Shade, Env, KeyCenter, K4};
constexpr Source color_c[32] = {Combined, Texel0,  Texel1, Prim,   Shade, Env,         KeyScale,        CombinedA,
                                Texel0A,  Texel1A, PrimA,  ShadeA, EnvA,  LodFraction, PrimLodFraction, K5};
constexpr Source color_d[8] = {Combined, Texel0, Texel1, Prim, Shade, Env, One};
constexpr Source alpha_c[8] = {LodFraction, Texel0, Texel1, Prim, Shade, Env, PrimLodFraction};

static double combine(const std::array<double, SourceCount>& sources, const std::array<Source, 4>& numbers)
{
    const double sum = (sources[numbers[0]] - sources[numbers[1]]) * sources[numbers[2]] + sources[numbers[3]];
    // A sum out of range goes round by 2, once: 1.6 becomes -0.4, which draw clamps to 0, while
    // 1.4 stays and is clamped to 1.
    return sum < -0.5 ? sum + 2 : sum >= 1.5 ? sum - 2 : sum;
}

static Color combine_once(const DrawCall& call, bool isSecond, const Color& combined, const Color& texel0, const Color& texel1,
                          const Color& shade, double lodFraction)
{
    const RDPParams& p = call.parameters;
    const uint32_t low = call.state.ccL, high = call.state.ccH;
    std::array<Source, 4> color{color_a[field(low, 20, 4)], color_b[field(high, 28, 4)], color_c[field(low, 15, 5)],
                                color_d[field(high, 15, 3)]};
    // Alpha can share the table color_d, because for the fourth channel sources such as Texel0
    // hold the alpha.
    std::array<Source, 4> alpha{color_d[field(low, 12, 3)], color_d[field(high, 12, 3)], alpha_c[field(low, 9, 3)],
                                color_d[field(high, 9, 3)]};
    if (isSecond) {
        color = {color_a[field(low, 5, 4)], color_b[field(high, 24, 4)], color_c[field(low, 0, 5)], color_d[field(high, 6, 3)]};
        alpha = {color_d[field(high, 21, 3)], color_d[field(high, 3, 3)], alpha_c[field(high, 18, 3)],
                 color_d[field(high, 0, 3)]};
    }

    const Color colors[] = {combined, texel0, texel1, widen(p.primColor), shade, widen(p.envColor)};
    Color result;
    for (size_t i = 0; i < 4; ++i) {
        std::array<double, SourceCount> sources{};
        for (size_t j = 0; j < 6; ++j) {
            sources[Combined + j] = colors[j][i];
            sources[CombinedA + j] = colors[j][3];
        }
        if (i < 3) {
            sources[KeyCenter] = p.keyCenter[i];
            sources[KeyScale] = p.keyScale[i];
        }
        sources[LodFraction] = lodFraction;
        sources[PrimLodFraction] = p.primLOD[0];
        // Nine bits with a sign: 469 means 469 - 512 = -43.
        const auto widen_sign = [](int k) { return k < 256 ? k : k - 512; };
        sources[K4] = widen_sign(p.convertK[4]) / 255.0;
        sources[K5] = widen_sign(p.convertK[5]) / 255.0;
        sources[One] = 1;
        result[i] = combine(sources, i < 3 ? color : alpha);
    }
    return result;
}

// `fields` tells where the four settings for a cycle lie in the other mode.
static Color blend_once(const DrawCall& call, const Color& pixel, double alpha, const Pixel& place, std::array<int, 4> fields)
{
    const Color fog = widen(call.parameters.fogColor);
    const Color colors[] = {pixel, place.memory, widen(call.parameters.blendColor), fog};
    const auto choice = [&](size_t i) { return field(call.state.omL, fields[i], 2); };
    const double a = std::array{alpha, fog[3], place.shade[3], 0.0}[choice(1)];
    // Only the first choice makes the two weights add up to 1. With a weight of 1 for the second
    // colour light is added, and the sum may pass 1, as nothing clamps it here.
    const double b = std::array{1 - a, 1.0, 1.0, 0.0}[choice(3)];
    return colors[choice(0)] * a + colors[choice(2)] * b;
}

static Color blend(const DrawCall& call, const Color& color, double alpha, const Pixel& place)
{
    const bool hasTwo = OtherMode{0, call.state.omH}.cycle() == Cycle::Two;
    const std::array<int, 4> first{30, 26, 22, 18}, second{28, 24, 20, 16};
    const std::array<int, 4>& last = hasTwo ? second : first;
    const Color pixel = hasTwo ? blend_once(call, color, alpha, place, first) : color;
    // The first of two cycles mixes in any case, but the last one only when blending is forced.
    // Otherwise it passes on the colour that its first setting names.
    if (OtherMode{call.state.omL, 0}.forcesBlend()) return blend_once(call, pixel, alpha, place, last);
    return std::array{pixel, place.memory, widen(call.parameters.blendColor),
                      widen(call.parameters.fogColor)}[field(call.state.omL, last[0], 2)];
}

std::optional<Color> draw(const DrawCall& call, const Pixel& pixel)
{
    const OtherMode mode{call.state.omL, call.state.omH};
    const bool comparesAlpha = field(mode.low, 0, 1), alphaScalesCoverage = field(mode.low, 12, 1),
               coverageIsAlpha = field(mode.low, 13, 1);
    Color texels[2]{};
    const Detail detail = choose_detail(call, pixel);
    if (call.state.flags & Vantor::renderUsesTexel0) texels[0] = sample(call.tiles[detail.first], call, pixel.texcoord);
    if (call.state.flags & Vantor::renderUsesTexel1) texels[1] = sample(call.tiles[detail.second], call, pixel.texcoord);
    if (mode.cycle() == Cycle::Copy) return comparesAlpha && texels[0][3] == 0 ? std::nullopt : std::optional(texels[0]);

    const double depth = field(mode.low, 2, 1) ? call.parameters.primDepth[0] : pixel.depth;
    // A decal must lie within 0.01 of the depth in memory, before or behind it. For other pixels
    // that compare depths, an equal depth is rejected too.
    if (mode.isDecal() ? std::abs(depth - pixel.memoryDepth) > 0.01 : mode.comparesDepth() && depth >= pixel.memoryDepth)
        return {};

    Color color{};
    if (mode.cycle() == Cycle::Two) {
        color = combine_once(call, false, color, texels[0], texels[1], pixel.shade, detail.fraction);
        // In the second cycle the codes for the two texels change places, so Texel0 then means the
        // one from detail.second.
        std::swap(texels[0], texels[1]);
    }
    // A single cycle uses the settings of the second, with zero for the combined colour.
    color = combine_once(call, true, color, texels[0], texels[1], pixel.shade, detail.fraction);
    for (double& channel : color) channel = std::clamp(channel, 0.0, 1.0);

    // One sample of eight needs an alpha of 1/8: 24 of 255 is 0.094 and leaves no pixel, 48 is
    // 0.188 and passes. Forced blending halves the limit.
    if (alphaScalesCoverage && color[3] < (mode.forcesBlend() ? 1 / 16.0 : 1 / 8.0)) return {};
    const double alpha = coverageIsAlpha && !alphaScalesCoverage ? 1 : color[3];
    if (comparesAlpha && alpha < call.parameters.blendColor[3]) return {};
    return blend(call, color, alpha, pixel);
}

}
