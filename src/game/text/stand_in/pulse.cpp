// The beat of the pulsing colour. The cartridge's own leaves its result in the same word.

#include "game/core/clock.h"
#include "game/text/text_style.h"

#include <algorithm>
#include <cmath>

namespace game {

const Live<f32> pulse_seconds{0x80118E30};

GAME_STAND_IN(0x800947F0, void, update_text_pulse)()
{
    pulse_seconds = pulse_seconds + clock_frame_seconds;
    const f32 phase = 2 * pulse_seconds - std::floor(2 * pulse_seconds);
    text_pulse = 2 * std::min(phase, 1 - phase);
}

}
