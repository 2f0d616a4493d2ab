/*
 * Gives the vertices of a paired matrix their movement since the previous frame, as now minus
 * before, for positions and texture coordinates. Vertices are matched by their order alone, so
 * both ranges must have the same count. For automatic groups that don't have their vertices
 * followed, the shape is examined first, because equal counts prove little.
 */
#include "renderer/match/vertex_motion.h"

#include "renderer/match/vectors.h"

namespace Vantor {

// Nobody has said that these are the same vertices. They are not if one has moved further than the model is long, or if many lie
// much nearer to where another was than to where they were.
static bool isSameShape(std::span<const Float3> now, std::span<const Float3> before)
{
    constexpr std::size_t wanted_samples = 64, fewest_strays = 3, samples_for_a_stray = 20;
    // A sixteenth of the square is a quarter of the distance.
    constexpr f32 much_nearer = 1.0f / 16;  // of squares
    Bounds bounds;
    f32 farthest = 0;
    for (std::size_t i = 0; i < now.size(); ++i) {
        bounds.include(now[i]);
        for (const f32 way : now[i] - before[i]) farthest = std::max(farthest, std::abs(way));
    }
    // The way is measured along single axes, and so is the length of the model.
    if (farthest > bounds.size()[bounds.longestAxis()]) return false;

    std::size_t samples = 0, strays = 0;
    // Of 1000 vertices every 15th is taken, which makes 67 samples. Three strays still pass, as 60
    // is below 67, but four don't.
    for (std::size_t i = 0; i < now.size(); i += std::max<std::size_t>(now.size() / wanted_samples, 1), ++samples) {
        // For a vertex that hasn't moved the limit is 0, and nothing can be nearer than that.
        const f32 limit = much_nearer * squaredDistance(now[i], before[i]);
        strays += std::ranges::any_of(before, [&](const Float3& other) { return squaredDistance(now[i], other) < limit; });
    }
    return strays < fewest_strays || strays * samples_for_a_stray < samples;
}

// A texture that has come round takes the short way.
static Float2 texcoordStep(const Float2& now, const Float2& before, const Float2& period)
{
    Float2 step = now - before;
    for (std::size_t axis = 0; axis < 2; ++axis)
        if (period[axis] > 0 && std::abs(step[axis]) > period[axis] / 2)
            step[axis] -= std::round(step[axis] / period[axis]) * period[axis];
    return step;
}

void matchVertices(Workload& workload, const Workload& previous, IndexPair transform)
{
    const TransformGroup& group = workload.groupOfWorld(transform.current);
    const bool follows = group.vertices != TransformGroup::Never, guesses = group.matrixId == TransformGroup::automatic;
    const VertexRange now(workload, transform.current), before(previous, transform.previous);
    // Returning here leaves the velocities as they were.
    if (!now.count || now.count != before.count || !(follows || guesses || group.texcoords != TransformGroup::Never)) return;

    const std::span<const Float3> positions = now.of(workload.positions), previousPositions = before.of(previous.positions);
    const bool hasChanged = std::memcmp(positions.data(), previousPositions.data(), positions.size_bytes()) != 0;
    // A difference that isn't finite becomes no movement, so one bad vertex doesn't spread into
    // the blending.
    if (hasChanged && (follows || (guesses && isSameShape(positions, previousPositions))))
        std::ranges::transform(positions, previousPositions, now.of(workload.velocities).begin(),
                               [](const Float3& a, const Float3& b) { return isFinite(a - b) ? a - b : Float3{}; });

    // Left open, texture coordinates move only when the positions are the same bit for bit.
    if (group.texcoords == TransformGroup::Never || (group.texcoords == TransformGroup::Decide && hasChanged)) return;
    std::ranges::transform(now.of(workload.texcoords), before.of(previous.texcoords),
                           now.of(workload.texcoordVelocities).begin(),
                           [&](const Float2& a, const Float2& b) { return texcoordStep(a, b, workload.texcoordWrap); });
}

}
