// The game's record of each sound that it has asked for, whether it is heard or not.
// All of this is for those who hold the lock of the sound commands.
#pragma once

#include "game/library/lists.h"

namespace game {

constexpr s32 no_sound = -1;  // as a handle, and as a sound's number

struct SoundLevels {
    f32 volume;  // 0 to 1
    f32 pan;     // -1 on the left to 1
    f32 span;    // -1 in front to 1
    f32 pitch;   // a factor, up to 2
};
constexpr f32 unchanged = -2;  // in place of any of them
constexpr SoundLevels no_changes{unchanged, unchanged, unchanged, unchanged};
constexpr f32 SoundLevels::* each_level[] = {&SoundLevels::volume, &SoundLevels::pan, &SoundLevels::span, &SoundLevels::pitch};

enum class VoiceState : s32 {
    Idle = 0,
    Posted = 1,   // its start has not been carried out yet
    Waiting = 3,  // for a slot
    Playing = 2,
};
enum class VoiceKind : s32 { Plain, Positional };

struct SoundVoice {
    Ptr<SoundVoice> next, previous;
    Ptr<List> list;
    s32 handle;  // its number, and above it a generation while it is in use
    VoiceState state;
    VoiceKind kind;
    Small<u8> paused;
    Small<u8> restartable;  // it waits for a slot however long, and again when it has lost one
    Small<u8> pending;      // commands that name it
    Small<u8> priority;     // 0 is the most important
    s32 score;
    f32 start_time;  // by the sound clock; until then it counts ticks downwards
    SoundLevels levels;
    s32 sound_id;
    u32 source;
    s32 slot_id;
    Ptr<void> attached_record;  // its position, or the sequence that started it
};
static_assert(sizeof(SoundVoice) == 68);

constexpr f32 waiting_begins = -1;  // as a start time

inline const Live<u8> sound_system_started{0x8011023C};
inline const Live<s32> sound_voice_count{0x80110264};
inline const Live<s32> voice_handle_bits{0x801460F8}, voice_handle_mask{0x80146104};
inline const Live<u32> voice_generation{0x80110254};
inline const Live<List> free_voices{0x80143FF8}, pending_voices{0x80144C50}, playing_voices{0x80144020};

void create_voices(s32 count);
void free_voice_records();

extern Routine<Ptr<SoundVoice>()> alloc_sound_handle;             // null when all are in use
extern Routine<Ptr<SoundVoice>(s32 handle)> lookup_sound_handle;  // null once the sound is over

// Its handle is stale at once. The record is free when no command names it any more.
extern Routine<void(SoundVoice& voice)> release_sound_voice;
extern Routine<void(SoundVoice& voice)> requeue_sound_voice;

// The next handle of a record. Each is used once, so that an old one finds nothing.
s32 next_handle(s32 last_handle, const Live<u32>& generation);

void move_voice(SoundVoice& voice, List& list);
bool has_ended(const SoundVoice& voice);  // by itself, and nothing more is asked of it

}
