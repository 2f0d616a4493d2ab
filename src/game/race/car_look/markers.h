// An arrow over each player's car shows it to the others. In a battle it waits at the view's edge for a car that is out of sight.
#pragma once

#include "guest/routine.h"

namespace game {

inline constexpr Global<u32[5]> marker_colours{0x8011B558};  // by player or team, then that of the computer

// Angles of a car, as seen from the camera, and what turns them into places on the view's edge.
struct EdgeRules {
    f32 depth_by_angle;
    f32 middle_of_wide_view;
    f32 share_in_sight;
    f32 one_side_until, one_side_scale;
    f32 behind_below, turn_below, behind_above, turn_above, behind_scale;
    f32 other_side_until, other_side_scale;
    f32 corner_angle;
};
inline constexpr Global<EdgeRules> edge_rules{0x80123904};

void give_markers(s16 car);

}
