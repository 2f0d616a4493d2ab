// The files on the cartridge, by their numbers. Where there is one for each of several things, this is the first.
#pragma once

#include "guest/memory.h"

namespace game {

namespace file {

enum : u8 {
    texts = 0,  // by language
    sound_groups = 6,
    sound_objects = 7,
    sample_directory = 8,
    song = 10,         // by sound group
    font_pages = 22,   // by font
    font_glyphs = 38,  // by font
    front_end = 54,
    unused_models = 55,
    car_setup = 56,
    series = 57,
    front_end_panels = 58,
    front_end_cursors = 59,
    race_options = 60,
    race_screen = 61,
    effects = 62,  // and what all cars share
    battles = 63,  // these six and those below have the models and images that such races share
    tricks = 67,
    races = 68,
    battle_tracks = 76,
    roads = 78,
    small_roads = 79,  // these two take the place of others without the memory expansion
    small_race_screen = 81,
    circuit = 82,        // by track
    car_model = 88,      // by car type
    track_models = 101,  // by track, as the four that follow
    track_world = 120,
    track_collision = 139,
    track_sections = 158,
    backward_sections = 177,
    count = 184,
};
constexpr u8 scenery = 77, race_screen_parts = 80, more_effects = 64, split_screen = 66, more_split_screen = 65;

}

}
