// The objects that move along the paths of a track's model file, and the polygons that belong to them.
#pragma once

#include "game/core/data/model_file.h"

namespace game {

// Among a path's flags.
constexpr u32 path_forwards = 0x4, path_backwards = 0x8;  // in which races it is used
constexpr u32 path_is_scenery = 0x10;                     // which no car touches
constexpr u32 path_takes_polygons = 0x800;                // with it, when it isn't used
constexpr u32 path_has_no_node = 0x8000;

struct PathPoint {
    static constexpr u32 has_object = 0x1, was_reached = 0x1000, for_ghosts = 0x1000000;

    GAP(0x00, 0x40)
    u32 flags;
};

void build_objects_on_paths(bool again);

}
