// The game's time. It counts ticks, 60 a second, and has one countdown, which can be paused.
#pragma once

#include "game/core/devices/scheduler.h"

namespace game {

inline constexpr Global<u32> retrace_count{scheduler_address + u32(offsetof(Scheduler, ticks))};  // so far
inline constexpr Global<f32> ticks_per_second{0x8002AFB4};
inline constexpr Global<f32> seconds_per_tick{0x8002AFB8};
inline constexpr Global<f32[2]> tick_lengths{0x8002D4C8};  // at 50 and at 60 Hz

// Of the current frame.
inline constexpr Global<u32> clock_frame_start{0x8002EBA4};  // in retrace_count
inline constexpr Global<s32> clock_frame_ticks{0x8002EB98};  // at most 5, however long it took
inline constexpr Global<f32> clock_frame_seconds{0x8002EB94};

// The same in frames of the console, which draws 30 a second. What a cartridge says "for each frame" is meant for these.
inline f32 console_frames() { return 30 * clock_frame_seconds; }

// How many of them begin with the current frame, for what counts them. Each takes two ticks.
inline s32 begun_console_frames() { return s32((clock_frame_ticks + (clock_frame_start - clock_frame_ticks) % 2) / 2); }

extern Routine<void()> game_clock_init;
extern Routine<void()> game_clock_update;  // at the start of each frame

inline constexpr Global<f32> clock_timer_seconds{0x8002EB90};  // since the countdown started
extern Routine<void(f32 seconds)> game_clock_start_timer, game_clock_add_time;
extern Routine<void()> game_clock_pause, game_clock_resume;
extern Routine<f32()> game_clock_remaining;  // below 0 once it has run out
extern Routine<bool()> game_clock_timer_expired;

}
