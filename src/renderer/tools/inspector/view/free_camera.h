// A camera that developers fly through the game's scene.
#pragma once

#include "renderer/record/workload.h"

namespace Vantor {

// The game's own: the first that draws in perspective, of the last framebuffer pair that has one.
struct GameCamera {
    const FramebufferPair* pair = nullptr;
    const Projection* projection = nullptr;
    u32 transformsIndex = 0;  // that of nothing when there is none
};
GameCamera findCamera(const Workload& workload);

struct FreeCamera {
    enum class Drag { Pan, Dolly, Look };

    bool isOn = false;
    Matrix view = identity, viewInverse = identity;
    bool looksAlongZ = false;                                 // not against it
    f32 nearPlane = 1, farPlane = 1000, fieldOfView = 0.75f;  // the last in radians, from top to bottom

    // Starts from the game's own camera.
    void copyFrom(const Workload& workload);

    // The mouse's way, in parts of the window.
    void drag(Drag kind, const Float2& way);

    // From where the game's camera sees a workload.
    Matrix movement(const Workload& workload) const;
};

}
