// How often the game draws, and how far it may run ahead of the screen.
#pragma once

#include "guest/memory.h"

namespace game {

using namespace guest;

struct Pacing {
    u32 pictures_per_second;  // as the player has chosen them at the last retrace
    u32 lag_is_reduced;       // a picture is drawn as soon as the game has made it, and not with the next retrace
    u32 retraces;             // of the screen
    u32 retraces_at_frame_start, retraces_at_submission;
    u32 holds_back;  // after another choice, until the screen has shown all that the game had made
    f32 race_time;   // as race_clock, but of the picture, which may lie between two of its ticks
};

void count_retrace();

// The game's clock counts 60 retraces a second. A player who wants more pictures has more of them.
u32 retraces_per_second();
u32 retraces_per_picture();
bool clock_ticks();  // with this retrace
f32 part_of_tick();  // that has passed since the last one

// Asked at each retrace.
bool next_frame_may_begin();

}
