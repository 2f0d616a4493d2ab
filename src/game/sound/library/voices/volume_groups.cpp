/*
 * Holds the table of volume groups and moves their faders with time. A fade is started for one
 * group or for all groups of certain classes, and each call of advance_volume_groups carries it
 * on. When the first fader of a group arrives, the action stored with that fade is carried out on
 * its song; the second fader has no such action.
 */
#include "game/sound/library/voices/volume_groups.h"

#include "game/sound/library/run_state.h"
#include "game/sound/library/songs/songs.h"

namespace game::synth {

namespace {

// Groups 23 to 30 begin as Songs and 31 as Effects. The others, masters 21 and 22 among them,
// begin as Unused, so a fade by class passes them over.
struct VolumeGroups : std::array<VolumeGroup, usual_effect_group + 1> {
    VolumeGroups() : array{}
    {
        for (u32 group = first_song_group; group < usual_effect_group; ++group) at(group).group_class = GroupClass::Songs;
        at(usual_effect_group).group_class = GroupClass::Effects;
        at(music_master).first.level = at(effect_master).first.level = full_level;
    }
};

}

static RunState<VolumeGroups> groups;

bool is_volume_group(u8 group) { return group < groups->size(); }
// The remainder keeps any number inside the table of 32: 40 gives group 8.
const VolumeGroup& volume_group(u8 group) { return (*groups)[group % groups->size()]; }

// Numbers up to 31 mean one group, 32 to 249 none, and 250 to 255 a pair of classes. The table
// must keep the order of the enumeration: 255 - 250 is 5, Songs and Effects. A single class stands
// there twice.
template <class Change> static void change_groups(u8 chosen, Change change)
{
    using enum GroupClass;
    constexpr std::pair<GroupClass, GroupClass> classes[] = {{Tracks, Tracks},        {ChosenEffects, ChosenEffects},
                                                             {Tracks, ChosenEffects}, {Songs, Songs},
                                                             {Effects, Effects},      {Songs, Effects}};
    if (is_volume_group(chosen)) change((*groups)[chosen]);
    if (chosen < AllTrackGroups) return;
    const auto [one, other] = classes[chosen - AllTrackGroups];
    for (VolumeGroup& group : *groups)
        if (group.group_class == one || group.group_class == other) change(group);
}

GAME_ROUTINE(0x8001B9F8, void, start_group_fade)(u8 volume, u16 milliseconds, u8 group, FadeEnd end, s32 song)
{
    const bool is_one = is_volume_group(group);
    change_groups(group, [&](VolumeGroup& each) {
        each.first.move_to(to_level(volume), from_milliseconds(milliseconds));
        // Only a fade of a single group may end in an action on a song. A new fade also replaces
        // whatever end an earlier one had left on the group.
        each.end = is_one ? end : FadeEnd::Nothing;
        each.song = is_one ? song : no_handle;
    });
}

GAME_ROUTINE(0x8001BE14, void, start_group_fade2)(u8 volume, u16 milliseconds, u8 group)
{
    change_groups(group, [&](VolumeGroup& each) { each.second.move_to(to_level(volume), from_milliseconds(milliseconds)); });
}

GAME_ROUTINE(0x8001BDB8, s32, group_is_fading_out)(u8 group)
{
    const VolumeGroup& found = volume_group(group);
    // Looks at the first fader alone; a falling second fader doesn't count.
    return found.group_class != GroupClass::Unused && found.first.is_moving && found.first.step < 0;
}

GAME_ROUTINE(0x8001C19C, void, set_group_class)(u8 group, GroupClass group_class)
{
    if (is_volume_group(group)) (*groups)[group].group_class = group_class;
}

void advance_volume_groups(s32 time)
{
    for (VolumeGroup& group : *groups) {
        group.second.advance(time);
        if (!group.first.advance(time)) continue;
        if (group.end == FadeEnd::Stop) song_stop_unlocked(group.song);
        if (group.end == FadeEnd::Pause) song_pause_unlocked(group.song);
        if (group.end == FadeEnd::Mute) song_set_track_mask_unlocked(group.song, 0, 0);
    }
}

}
