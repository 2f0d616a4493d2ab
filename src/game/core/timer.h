// When the clock's countdown began and when it runs out, in the ticks of retrace_count.
#pragma once

#include "guest/routine.h"

namespace game {

inline constexpr Global<u32> timer_start{0x8002EBA0}, timer_deadline{0x8002EB9C};

}
