// How far a view sees in fog, which some places of a track make thicker.
#pragma once

#include "game/library/vector.h"
#include "game/race/course/loading.h"

namespace game {

struct FogZone {
    Small<s16> x, z, radius;      // a radius of 0 ends the list
    Small<s16> near, far, range;  // at its centre
};
inline constexpr Global<Ptr<FogZone>[track_count]> fog_zones { 0x8011E76C };

// By the number of players, from 1, and the fog's level.
inline constexpr Global<f32[4][4]> fog_object_ranges{0x8011E7B8};
inline constexpr Global<s16[4][4]> fog_ranges{0x8011E7F8}, fog_starts{0x8011E818};

inline constexpr Global<f32> object_range{0x80151AA0};  // of all views, beside the range of each

extern Routine<void(s32 view, const Vec3& camera)> update_view_ranges;

}
