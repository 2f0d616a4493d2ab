// A time as texts show it. After 100 minutes it begins anew.
#pragma once

#include "game/text/composed.h"

namespace game {

struct TimeParts {
    s32 minutes, seconds, thousandths;

    explicit TimeParts(f32 time)
    {
        const f32 exact = time * 1000;
        const u64 all = exact > 0 && exact < 0x1p63f ? u64(exact) : 0;
        minutes = s32(all / 60'000 % 100);
        seconds = s32(all / 1000 % 60);
        thousandths = s32(all % 1000);
    }
};

// The format is given these parts.
struct TimeText : Formatted {
    TimeText(Text format, f32 time) : TimeText(format, TimeParts(time)) {}

private:
    TimeText(Text format, const TimeParts& time) : Formatted(format, time.minutes, time.seconds, time.thousandths) {}
};

}
