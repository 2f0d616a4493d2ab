/*
 * Tells how a camera moved between two frames, whether that was a cut, and what lies between the
 * two. cameraOf supplies view and projection; measure turns two cameras into the cosine of the
 * turn and a distance, which isCut judges. CameraInterpolation blends the camera's place and its
 * lens apart and multiplies them again.
 */
#include "renderer/match/camera.h"

namespace Vantor {

// The recorder only estimates the two halves, and a list can change their product behind its back.
Camera cameraOf(const Workload& workload, u32 index)
{
    constexpr f32 tolerance = 1e-4f;
    const Camera halves{workload.viewTransforms[index], workload.projTransforms[index]};
    const Matrix& whole = workload.viewProjTransforms[index];
    const f32 error = Matrix4::sumAbsDifference(halves.view * halves.projection, whole);
    // A NaN error fails the comparison, so the whole matrix then serves as the projection with an
    // identity view.
    return error <= tolerance * Matrix4::sumAbsDifference({}, whole) ? halves : Camera{identity, whole};
}

// The step that most matrices have made, if it is more than a few.
static std::optional<Float3> findCommonStep(std::span<Float3> steps)
{
    // A NaN would break the order that sort relies on. Once sorted, equal steps stand in one run,
    // and it takes at least 4 of them to count.
    const auto end = std::partition(steps.begin(), steps.end(), isFinite<3>);
    std::sort(steps.begin(), end);
    std::optional<Float3> common;
    std::ptrdiff_t most = 3;
    for (auto run = steps.begin(); run != end;) {
        const auto next = std::upper_bound(run, end, *run);
        if (next - run > most) {
            most = next - run;
            common = *run;
        }
        run = next;
    }
    return common;
}

CameraStep CameraStep::measure(Camera previous, Camera current, std::span<Float3> worldSteps)
{
    if (previous.view == identity && current.view == identity) {
        previous = Matrix4::decompose(previous.projection);
        current = Matrix4::decompose(current.projection);
    }
    const Matrix &lens = current.projection, from = inverse(previous.view), to = inverse(current.view);
    // For a perspective lens this is the distance of the near plane: planes at 10 and 30 give the
    // entries -30, -2 and -1, and -30 / -3 = 10. Steps are counted in this unit.
    const f32 near = std::abs(lens[3][2] / (lens[2][2] + lens[2][3]));
    if (!std::isnormal(near)) return {};

    CameraStep step{.cosine = -0.5f};
    // Adds up to the cosine of the turn: no turn gives 3/2 - 1/2 = 1, a quarter turn about one
    // axis 1/2 - 1/2 = 0.
    for (std::size_t axis = 0; axis < 3; ++axis) step.cosine += dot(normalized(xyz(from[axis])), normalized(xyz(to[axis]))) / 2;
    if (positionOf(previous.view) != Float3{} || positionOf(current.view) != Float3{})
        step.distance = length(positionOf(to) - positionOf(from)) / near;
    else if (const auto common = findCommonStep(worldSteps)) step.distance = length(rotate(*common, current.view)) / near;
    return std::isfinite(step.distance) && std::isfinite(step.cosine) ? step : CameraStep{};
}

// Less is enough for a camera that stood still.
bool CameraStep::isCut(f32 lastDistance) const
{
    constexpr f32 cosine_of_45 = 0.7071f, cosine_of_20 = 0.9397f;
    constexpr f32 far = 8, far_from_rest = 4, greatest_growth = 4, at_rest = 0.05f;
    // With little turn, a distance of 10 is a cut after one of 2, but not after 3, which allows up
    // to 12.
    if (cosine < cosine_of_45 || (distance > far && distance > greatest_growth * lastDistance)) return true;
    return lastDistance != unknown && lastDistance < at_rest && (cosine < cosine_of_20 || distance > far_from_rest);
}

std::optional<CameraInterpolation> CameraInterpolation::between(const Camera& previous, const Camera& current,
                                                                TransformInterpolation::Components moving, bool decomposes)
{
    if (!std::ranges::all_of(std::array{previous.view, previous.projection, current.view, current.projection}, isInvertible))
        return {};
    CameraInterpolation way;
    // With neither translation nor rotation moving, previous becomes current, so the projection
    // stays put too.
    way.previous = moving.translation || moving.rotation ? previous : current;
    way.current = current;
    way.place = TransformInterpolation::between(inverse(previous.view), inverse(current.view), moving, decomposes);
    return way.place || way.previous.projection != current.projection ? std::optional(way) : std::nullopt;
}

Matrix CameraInterpolation::interpolate(f32 weight) const
{
    const Matrix view = place ? inverse(place->interpolate(weight)) : current.view;
    // A blended place whose inverse is not finite gives way to the current view; the lens is still
    // blended.
    return (isFinite(view) ? view : current.view) * Matrix4::lerp(previous.projection, current.projection, weight);
}

}
