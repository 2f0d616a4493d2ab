// A time as the results show it.
#pragma once

#include "game/text/composed.h"

namespace game {

// The format is given minutes, seconds and thousandths.
struct TimeText : Formatted {
    TimeText(Text format, f32 seconds)
        : Formatted(format, truncate(seconds / 60) % 100, truncate(seconds) % 60, truncate(seconds * 1000) % 1000)
    {}
};

}
