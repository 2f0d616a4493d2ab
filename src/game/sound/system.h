// The sound system: its thread carries out what the game's other threads ask for.
#pragma once

#include "os/messages.h"

namespace game {

// Started again with as many voices and slots, it goes on as it is.
extern Routine<void(u8 library_size, u8 voices, u8 slots, s32 listeners, s32 positions, f32 scale, f32 distance, s32 _7)>
    start_sound_system;
extern Routine<void()> stop_sound_system;

// Room for who listens in the world, and for sounds that have a place there.
extern Routine<void(s32 listeners, s32 positions, f32 scale, f32 distance, u8 _4)> sound_alloc_slot_pools;
extern Routine<void()> sound_free_slot_pools;

extern Routine<void(s32 group, u8 flag)> sound_post_load_group;
extern Routine<void()> sound_post_unload_group, sound_post_stop_all;

// To a volume between 0 and 1, of the music or of the effects or both.
extern Routine<void(f32 volume, f32 seconds, u8 music, u8 effects)> sound_post_volume_fade;
extern Routine<void(f32 volume, f32 seconds)> sound_post_volume_fade_simple, sound_post_volume_fade_second;

enum class SoundOrder : u8 { LoadGroup = 0, UnloadGroup = 1, StopAll = 7, FadeVolume = 10 };

struct SoundCommand {
    Small<s16> type;  // the thread's other messages are those of the scheduler
    Small<SoundOrder> order;
    Small<u8> in_use;  // until it has been carried out
    u32 values[5];
};
static_assert(sizeof(SoundCommand) == 24);
inline constexpr Global<SoundCommand[128]> sound_commands{0x80142DD8};
inline constexpr Global<MessageQueue> sound_command_lock{0x80142728};
inline constexpr Global<MessageQueue> sound_thread_queue{0x801427A8};
extern Routine<Ptr<SoundCommand>()> alloc_sound_command;  // null when all are in use; for who holds the lock

inline const Live<s8> race_sounds_enabled{0x8010FFC0};
extern Routine<s32(s32 sound, u32 source, s32 mode, u8 priority)> start_sound;  // returns its handle, or -1

// The library, and the thread that drives it.
extern Routine<void(u8 library_size, s32 voices, s32 slots)> sound_system_startup;
extern Routine<void()> sound_shutdown;
extern Routine<void(u32)> sound_thread;

}
