// Brings a track into memory and builds its scene.
#pragma once

#include "game/core/race_rules.h"
#include "guest/routine.h"

namespace game {

// Tracks are numbered by what is driven on them: races, battles, tricks, obstacles.

inline constexpr Global<Ptr<u8>[track_count]> track_root_names { 0x8011A924 };  // in their world files
inline constexpr Global<u8[8]> sky_model_name{0x8012120C};

// Where the demonstration race starts, in turn: points of the main route, for six tracks and then the same backwards.
inline constexpr Global<Ptr<u16>[12]> demo_start_lists{0x801173D8};
inline constexpr Global<u16[12]> demo_start_counts{0x80117408};

// Tells whether the scene stands. With `in_background` the loader's thread reads the track, and each call goes on a little.
extern Routine<s32(s32 track, s32 in_background, s32 without_cars)> load_race_scene;
extern Routine<void()> rebuild_race_scene;  // from the files that are there
extern Routine<void()> release_race_resources;

}
