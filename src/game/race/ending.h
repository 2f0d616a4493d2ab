// When a race is over. First it is finished, and the players have no say any more; it ends once their cars have come to rest.
#pragma once

#include "guest/routine.h"

namespace game {

inline constexpr Global<u8> race_end_request{0x80142699};         // ends it at once
inline constexpr Global<u8[4]> last_point_announced{0x80114654};  // by team

f32 seconds_for_race();

// Once a frame. Tells whether the race ends now.
bool watch_for_end();

}
