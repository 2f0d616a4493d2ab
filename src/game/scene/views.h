// The cameras of the players.
#pragma once

#include "game/scene/nodes.h"

namespace game {

struct ViewRecord {
    NodeTransform camera;
    NodeTransform drawn;    // the camera as the scene's drawing takes it: mirrored from left to right
    NodeTransform desired;  // by the camera's mode, before walls are in the way
    f32 shake;
    Small<u8> player;  // whom the camera follows
    GAP(0x95, 0x98)
};
static_assert(sizeof(ViewRecord) == 152);
inline constexpr Global<ViewRecord[4]> views{0x80150B70};
inline constexpr Global<Ptr<NodeTransform>[4]> view_follower_table{0x80124FD0};  // the sky of each view

// What floats before the cameras in a race.
inline constexpr Global<f32> icon_spin_angle{0x80116178}, icon_spin_speed{0x80123DE0};
inline constexpr Global<s16> start_countdown_value{0x80152032};  // shown while it is above 0

extern Routine<void(s16 view_bit)> view_reset;
extern Routine<void()> views_reset_all;
extern Routine<void()> views_update;  // with each frame

// Between the world and the screen.
struct ScreenPoint {
    Small<s16> x, y;
};
extern Routine<void(s32 view, const Vec3& point, const ViewRecord& record, Ptr<Vec3> in_view, ScreenPoint& screen)>
    point_to_view_space;
extern Routine<void(s32 view, const ScreenPoint& screen, const ViewRecord& record, f32 depth, Vec3& point)>
    viewport_screen_to_world;

}
