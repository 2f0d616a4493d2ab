// The ground that cars drive on.
#pragma once

#include "game/library/vector.h"

namespace game {

struct TrackPolygon {
    Small<u16> flags;
    Small<u16> push;         // how it carries cars along, see below
    Small<s16> frame[3][3];  // 16384 is 1.0
    Small<u16> corners;
};
static_assert(sizeof(TrackPolygon) == 24);

constexpr u32 push_strongly = 0x10;
constexpr u32 push_with_object = 0x20;
constexpr u32 push_strength_shift = 11;  // above it stands how strongly, or with which object

inline constexpr Global<Ptr<TrackPolygon>> track_polygons{0x801497F8};

extern Routine<void(s32 object, Vec3& velocity)> moving_object_velocity;

}
