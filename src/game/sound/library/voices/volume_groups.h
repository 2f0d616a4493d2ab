// Every voice belongs to a volume group. Its two faders act on the voice, and so does the first fader of a master group.
#pragma once

#include "game/sound/library/voices/ramp.h"

namespace game {

// What happens to a song when its fade is over.
enum class FadeEnd : u8 { Nothing, Stop, Pause, Mute };

// In place of a group's number, all groups of some classes.
enum : u8 {
    AllTrackGroups = 250,
    AllChosenEffectGroups,
    AllTrackAndChosenEffectGroups,
    AllSongGroups,
    AllEffectGroups,
    AllSongAndEffectGroups,
};

}

namespace game::synth {

constexpr u8 music_master = 21, effect_master = 22;
constexpr u8 first_song_group = 23, usual_effect_group = 31;

enum class GroupClass : u8 { Songs, Effects, Tracks, ChosenEffects, Unused };

struct VolumeGroup {
    Ramp first, second{full_level};
    GroupClass group_class = GroupClass::Unused;
    FadeEnd end = FadeEnd::Nothing;
    s32 song = 0;
};

void advance_volume_groups(s32 time);
bool is_volume_group(u8 group);
const VolumeGroup& volume_group(u8 group);

extern Routine<void(u8 volume, u16 milliseconds, u8 group, FadeEnd end, s32 song)> start_group_fade;
extern Routine<void(u8 volume, u16 milliseconds, u8 group)> start_group_fade2;
extern Routine<s32(u8 group)> group_is_fading_out;
extern Routine<void(u8 group, GroupClass group_class)> set_group_class;

}
