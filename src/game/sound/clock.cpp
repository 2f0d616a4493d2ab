/*
 * Keeps a clock for sounds that wraps after four hours, and measures time across the wrap.
 */
#include "game/sound/clock.h"

#include "game/core/clock.h"

namespace game {

constexpr f32 longest_time = 4 * 60 * 60;

extern Routine<f32()> sound_clock_now;
extern Routine<f32(f32 start, f32 duration)> sound_clock_fraction;

void advance_sound_clock()
{
    sound_clock = sound_clock + seconds_per_tick;
    // Subtracting keeps the part of the tick beyond the limit.
    if (sound_clock > longest_time) sound_clock = sound_clock - longest_time;
}

// A start later than the clock means that it wrapped once: from 14390 to 5 is 14405 - 14390 = 15
// seconds.
f32 sound_seconds_since(f32 start) { return (sound_clock < start ? sound_clock + longest_time : f32(sound_clock)) - start; }

GAME_ROUTINE(0x80095198, bool, time_elapsed_wrapped)(f32 start, f32 duration) { return sound_seconds_since(start) > duration; }
GAME_ROUTINE(0x80095CE8, f32, sound_clock_now)() { return sound_clock; }
GAME_ROUTINE(0x800986DC, f32, sound_clock_fraction)(f32 start, f32 duration) { return sound_seconds_since(start) / duration; }

}
