#include "game/core/clock.h"

#include "game/core/timer.h"

#include <algorithm>

namespace game {

constexpr s32 longest_frame = 5;  // in ticks

constexpr Global<s32> paused{0x8002AFB0};

static s32 ticks_left() { return s32(timer_deadline - retrace_count); }
static s32 ticks_of(f32 seconds) { return truncate(ticks_per_second * seconds); }

// Since the last frame. There are fractions when the screen is faster than the clock.
static f32 passed_ticks()
{
    const u32 retraces = pacing->retraces - pacing->retraces_at_frame_start;
    return std::min(f32(retraces) * 60 / f32(retraces_per_second()), f32(longest_frame));
}

GAME_ROUTINE(0x80001350, void, game_clock_init)()
{
    clock_frame_start = retrace_count;
    pacing->retraces_at_frame_start = pacing->retraces;
    clock_frame_seconds = clock_timer_seconds = 2 * seconds_per_tick;
}

GAME_ROUTINE(0x800013F4, void, game_clock_update)()
{
    const u32 ticks = retrace_count - clock_frame_start;
    clock_frame_start = retrace_count;
    if (paused) {
        timer_start += ticks;
        timer_deadline += ticks;
    } else {
        clock_timer_seconds = seconds_per_tick * f32(s32(retrace_count - timer_start));
    }
    clock_frame_ticks = std::min(s32(ticks), longest_frame);
    clock_frame_seconds = seconds_per_tick * passed_ticks();
    pacing->retraces_at_frame_start = pacing->retraces;
}

GAME_ROUTINE(0x800014F0, void, game_clock_start_timer)(f32 seconds)
{
    timer_start = retrace_count;
    timer_deadline = retrace_count + ticks_of(seconds);
}

GAME_ROUTINE(0x8000153C, void, game_clock_add_time)(f32 seconds) { timer_deadline += ticks_of(seconds); }
GAME_ROUTINE(0x80001578, f32, game_clock_remaining)() { return seconds_per_tick * f32(ticks_left()); }
GAME_ROUTINE(0x800015BC, bool, game_clock_timer_expired)() { return ticks_left() <= 0; }
GAME_ROUTINE(0x800013C0, void, game_clock_pause)() { paused = 1; }
GAME_ROUTINE(0x800013DC, void, game_clock_resume)() { paused = 0; }

}
