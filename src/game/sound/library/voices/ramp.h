// A level on its straight way to another.
#pragma once

#include "game/sound/library/data/tables.h"

namespace game::synth {

struct Ramp {
    Level level = 0;
    Level target = 0;
    Level step = 0;  // in a millisecond
    s32 time_left = 0;
    bool is_moving = false;

    void move_to(Level new_target, s32 time)
    {
        target = new_target;
        step = (target - level) / std::max(to_milliseconds(time), 1);
        time_left = time;
        is_moving = true;
    }

    // True when it has just arrived.
    bool advance(s32 time)
    {
        if (!is_moving) return false;
        level = std::clamp(target - step * to_milliseconds(time_left), 0, full_level);
        time_left -= time;
        is_moving = time_left > 0;
        if (!is_moving) level = target;
        return !is_moving;
    }
};

}
