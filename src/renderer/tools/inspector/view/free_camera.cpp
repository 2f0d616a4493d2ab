#include "renderer/tools/inspector/view/free_camera.h"

namespace Vantor {

GameCamera findCamera(const Workload& workload)
{
    GameCamera camera;
    for (const FramebufferPair& pair : workload.framebufferPairs) {
        const auto found = std::ranges::find(pair.projections, Projection::Perspective, &Projection::type);
        if (found != pair.projections.end()) camera = {&pair, &*found, found->transformsIndex};
    }
    return camera;
}

void FreeCamera::copyFrom(const Workload& workload)
{
    const u32 index = findCamera(workload).transformsIndex;
    if (!index) return;
    view = workload.viewTransforms[index];
    viewInverse = inverse(view);
    const Matrix& projection = workload.projTransforms[index];
    looksAlongZ = projection[2][3] > 0;
    nearPlane = projectionNear(projection);
    farPlane = projectionFar(projection);
    fieldOfView = projectionFovY(projection);
}

void FreeCamera::drag(Drag kind, const Float2& way)
{
    constexpr f32 turn = 5;
    const f32 distance = (farPlane - nearPlane) / 5, forwards = looksAlongZ ? -1 : 1;
    if (kind == Drag::Look) {
        Matrix directions = viewInverse;
        directions[3] = identity[3];
        const Matrix turned = Matrix4::rotationX(turn * forwards * way[1]) * directions * Matrix4::rotationY(turn * way[0]);
        for (std::size_t row = 0; row < 3; ++row) std::copy_n(turned[row].begin(), 3, viewInverse[row].begin());
        view = inverse(viewInverse);
        return;
    }
    view = view * (kind == Drag::Dolly ? Matrix4::translation(0, 0, distance * forwards * (way[0] + way[1]))
                                       : Matrix4::translation(distance * way[0], -distance * way[1], 0));
    viewInverse = inverse(view);
}

Matrix FreeCamera::movement(const Workload& workload) const
{
    return inverse(workload.viewTransforms[findCamera(workload).transformsIndex]) * view;
}

}
