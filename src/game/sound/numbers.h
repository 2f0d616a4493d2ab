// The sounds that the game's own code starts. A cartridge's tables name others.
#pragma once

#include "guest/memory.h"

namespace game {

enum Sound : s32 {
    warning_sound = 2,  // the time is running out, or a team needs one more point
    hit_sound = 6,
    lead_sound = 16,
    splash_sound = 21,
    time_is_up_sound = 22,

    confirm_sound = 37,
    back_sound = 38,
    down_sound = 39,
    up_sound = 40,
    left_sound = 41,
    refusal_sound = 42,
    deletion_sound = 43,
    right_sound = 44,
    pause_sound = 46,

    large_burst_sound = 45,
    small_burst_sound = 47,
    wing_motor_sound = 61,
    middle_burst_sound = 69,
    low_bounce_sound = 70,
    middle_bounce_sound = 71,
    high_bounce_sound = 72,

    countdown_three_sound = 75,
    countdown_two_sound = 76,
    countdown_one_sound = 77,
    green_light_sound = 78,
    game_start_sound = 79,
};

}
