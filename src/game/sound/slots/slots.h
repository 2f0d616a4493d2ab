// Slots stand between the game's sounds and the library. What is asked of them is queued, and tried with each tick until the
// library takes it. Whoever calls these holds the lock of the sound commands.
#pragma once

#include "game/sound/slots/voices.h"

namespace game {

constexpr s32 no_slot = -1;
inline const Live<u32> slot_generation{0x80110288};

// An id is stale from its slot's stop on, or once the sound has ended.
extern Routine<s32(s32 sound, f32 volume, f32 pan)> slot_request_start;  // gives the id, or no_slot
extern Routine<void(s32 id)> slot_stop;
extern Routine<void(s32 id, f32 value)> slot_set_volume, slot_set_pan, slot_set_span, slot_set_pitch;
extern Routine<bool(s32 id)> slot_is_alive;

extern Routine<void()> mark_all_slots_for_stop;  // a few stop with each tick
extern Routine<void(s8 mono)> queue_mono_change;
extern Routine<void()> apply_slot_changes;

// Without the lock. The second waits until the sound thread has stopped them all.
extern Routine<void(s32 count)> setup_voice_slots;
extern Routine<void()> release_voice_slots;

s32 to_library(f32 value);  // rounded to the nearest; -1 for all that is negative

}
