/*
 * Turns the corners of a scrolling tile into a start and an end for the frame, between which
 * interpolate blends. Each coordinate keeps a likely step and a short history. Slow scrolling is
 * evened out from the history, faster scrolling goes by the step if it agrees with the one before,
 * and otherwise the tile stays at its current place. The state is carried over, so follow has to
 * see the frames in order.
 */
#include "renderer/match/tile_interpolation.h"

#include "renderer/match/vectors.h"

#include <bit>
#include <utility>

namespace Vantor {

constexpr s32 texel = 4;

static long wrapped(f32 coordinate, s32 period)
{
    const long whole = std::lround(coordinate);
    // The remainder keeps the sign in C++, so the period is added once more: with 128, -3 becomes
    // 125.
    return period ? (whole % period + period) % period : whole;
}

// A texture that has come round takes the short way.
static f32 shortStep(f32 step, s32 period)
{
    if (!period || std::abs(step) < f32(period / 2)) return step;
    // With a period of 128, a step of 120 becomes -8, and one of -120 becomes 8.
    const long forwards = wrapped(step, period);
    return f32(forwards > period / 2 ? forwards - period : forwards);
}

bool tileDeltasAgree(const Float2& deltas, const Float2& lastDeltas)
{
    constexpr f32 least_growth = 0.4f, greatest_growth = 2.5f;
    const auto goesOn = [&](std::size_t i) {
        // After a step of 4, one from 1.6 to 10 goes on. Turning back gives a negative quotient
        // and fails.
        return lastDeltas[i] != 0 && deltas[i] / lastDeltas[i] >= least_growth && deltas[i] / lastDeltas[i] <= greatest_growth;
    };
    const auto stands = [&](std::size_t i) { return deltas[i] == 0 && lastDeltas[i] == 0; };
    return (goesOn(0) && (goesOn(1) || stands(1))) || (stands(0) && goesOn(1));
}

void TileInterpolation::Coordinate::estimateStep(f32 previous, f32 current, s32 mask, bool wraps)
{
    const s32 period = mask * texel;
    // Keeps a fast step that the wrapping hides. With a period of 128 and a delta of 100, going
    // from 100 to 72 is just what was expected, though the plain difference is -28.
    const bool isExpected = wraps && wrapped(current, period) == wrapped(previous + delta, period);
    if (!isExpected && std::abs(current - previous) < f32(period / 2)) delta = current - previous;
}

void TileInterpolation::Coordinate::remember(f32 step)
{
    constexpr u16 longest_history = 32;
    const bool isSlow = std::abs(step) <= texel;
    // A fast step or a change of direction forgets the history and the correction, but not the
    // delta. A slow step then begins a new history.
    if (!isSlow || step * historySum < 0) *this = {.delta = delta};
    if (!isSlow) return;
    historySum += step;
    historyMax = std::max(historyMax, std::abs(step));
    historyBits = u16(historyBits << 1 | (step != 0));
    if (++historyCount < longest_history) return;
    // Halving both keeps the average and lets newer steps weigh more.
    historyCount /= 2;
    historySum /= 2;
}

bool TileInterpolation::Coordinate::isSteady() const
{
    // Two movements within the last 16 frames are needed, so a single nudge is not taken for
    // scrolling.
    return historyCount >= 4 && std::popcount(historyBits) >= 2 && historySum != 0;
}

// It goes at its average speed, and faster or slower to stay half of its longest step behind.
Float2 TileInterpolation::Coordinate::smooth(f32 step)
{
    constexpr f32 catching_up = 0.25f;
    if (!isSteady()) {
        correction = 0;
        return {};
    }
    const f32 direction = historySum < 0 ? -1 : 1, speed = std::abs(historySum) / historyCount, most = 2 * historyMax + speed;
    const f32 behind = std::clamp((step + correction) * direction, 0.0f, most);
    // A sum of 4 over 8 frames gives a speed of 0.5. With a longest step of 1 and a new step of 1,
    // behind is 1 and way 0.625, so 0.375 is left over for the next frame.
    const f32 way = std::max(speed + (behind - historyMax / 2) * catching_up, 0.0f);
    correction = std::max(behind - way, 0.0f) * direction;
    return {behind * direction, correction};
}

void TileInterpolation::follow(Axis& axis, const Float2& previous, const Float2& current, s32 mask, bool wraps)
{
    // Read before estimateStep overwrites them, since the new deltas are compared with these
    // below.
    const Float2 lastDeltas{axis[0].delta, axis[1].delta};
    std::array<Float2, 2> behind;
    for (std::size_t i = 0; i < 2; ++i) {
        const f32 step = shortStep(current[i] - previous[i], wraps ? mask * texel : 0);
        axis[i].estimateStep(previous[i], current[i], mask, wraps);
        axis[i].remember(step);
        behind[i] = axis[i].smooth(step);
    }

    const auto stands = [&](std::size_t i) { return current[i] == previous[i] && axis[i].historySum == 0; };
    const bool isSmoothed = (axis[0].isSteady() && (axis[1].isSteady() || stands(1))) || (stands(0) && axis[1].isSteady());
    const bool goesOn = tileDeltasAgree({axis[0].delta, axis[1].delta}, lastDeltas);
    for (std::size_t i = 0; i < 2; ++i) {
        // Start is one delta before the current corner and not at the previous one, so a tile that
        // has come round doesn't run backwards through the whole texture.
        if (!isSmoothed) behind[i] = {goesOn ? axis[i].delta : 0, 0};
        axis[i].start = current[i] - behind[i][0];
        axis[i].end = current[i] - behind[i][1];
    }
}

bool TileInterpolation::follow(const RDPTile& previous, const RDPTile& current)
{
    follow(s, {previous.uls, previous.lrs}, {current.uls, current.lrs}, current.masks, current.cms == 0);
    follow(t, {previous.ult, previous.lrt}, {current.ult, current.lrt}, current.maskt, current.cmt == 0);
    return Float4{s[0].start, t[0].start, s[1].start, t[1].start} != Float4{current.uls, current.ult, current.lrs, current.lrt};
}

void TileInterpolation::interpolate(RDPTile& tile, f32 weight) const
{
    const auto at = [&](const Coordinate& coordinate) { return std::lerp(coordinate.start, coordinate.end, weight); };
    tile.uls = at(s[0]);
    tile.ult = at(t[0]);
    tile.lrs = at(s[1]);
    tile.lrt = at(t[1]);
}

}
