// The cameras of the players.
#pragma once

#include "game/scene/nodes.h"

namespace game {

struct ViewRecord {
    NodeTransform camera;
    NodeTransform drawn;  // the camera as the scene's drawing takes it: mirrored from left to right
    Mat3 look;
    Vec3 looked_at;
    s32 _90;
    Small<u8> player;  // whom the camera follows
    GAP(0x95, 0x98)
};
static_assert(sizeof(ViewRecord) == 152);
inline constexpr Global<ViewRecord[4]> views{0x80150B70};

extern Routine<void(s16 view_bit)> view_reset;
extern Routine<void()> views_reset_all;
extern Routine<void()> views_update;  // with each frame

}
