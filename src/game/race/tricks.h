// The points that players get for what their cars do in the air.
#pragma once

#include "guest/routine.h"

namespace game {

struct TrickScore {
    GAP(0x00, 0x14)
    s32 total;  // of the race
    GAP(0x18, 0x78)
};
static_assert(sizeof(TrickScore) == 120);
inline constexpr Global<TrickScore[4]> trick_scores{0x80152038};

}
