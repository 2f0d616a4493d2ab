// What the game's threads ask of the sound thread, which carries it out in the order of asking.
#pragma once

#include "game/sound/slots/voices.h"
#include "os/messages.h"

namespace game {

// These take the lock. What finds no room is dropped.
extern Routine<void(s32 group, u8 flag)> sound_post_load_group;  // does nothing while another is loaded
extern Routine<void()> sound_post_unload_group, sound_post_stop_all;
extern Routine<void()> race_resume_all_sounds;
extern Routine<void(s8 mono)> sound_post_output_setting;

// To a volume between 0 and 1, of the music or of the effects or both.
extern Routine<void(f32 volume, f32 seconds, u8 music, u8 effects)> sound_post_volume_fade;
extern Routine<void(f32 volume, f32 seconds)> sound_post_volume_fade_simple, sound_post_volume_fade_second;

enum class SoundOrder : u8 {
    LoadGroup,
    UnloadGroup,
    Start,
    GiveSlot,
    ChangeLevels,
    Interrupt,
    Stop,
    StopAll,
    PauseAll,
    ResumeAll,
    FadeVolume,
    SetMono,
};

// What a start does when the same sound from the same source is there already. Any other number replaces it too.
constexpr s32 sound_adds = 0, sound_replaces = 1, sound_gives_way = 2;

struct SoundCommand {
    static constexpr s16 own_type = -1;

    struct Start {
        s32 mode;
        f32 volume, pan, span;
    };
    struct Fade {
        f32 volume, seconds;
        Small<u8> music, effects;
        GAP(0x0A, 0x0C)
    };
    struct Group {
        s32 id;
        Small<u8> flag;
        GAP(0x05, 0x08)
    };

    Small<s16> type;  // the thread's other messages are those of the scheduler
    Small<SoundOrder> order;
    Small<u8> in_use;  // until it has been carried out
    u32 values[5];

    // By its order: one of the three above, SoundLevels, or the byte that says mono.
    template <class T> auto& as() { return *address_of(values).as<T>(); }

    Ptr<SoundVoice> voice();  // null for the orders that name none
};
static_assert(sizeof(SoundCommand) == 24);

inline const Live<SoundCommand[128]> sound_commands{0x80142DD8};
inline constexpr Global<MessageQueue> sound_thread_queue{0x801427A8};

// Guards all records of the sound system. It is taken before the library's lock.
inline constexpr Global<MessageQueue> sound_command_lock{0x80142728};

// For these the caller holds the lock. They give null when all commands are in use.
extern Routine<Ptr<SoundCommand>()> alloc_sound_command;
Ptr<SoundCommand> new_command(SoundOrder order, Ptr<SoundVoice> voice = nullptr);
bool post(SoundCommand& command);  // takes it back when the thread's queue is full

}
