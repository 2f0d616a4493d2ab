#include "game/sound/groups.h"

#include "game/core/files.h"
#include "game/core/resources.h"
#include "game/sound/library/registry.h"
#include "game/sound/library/songs.h"

namespace game {

namespace {

struct Group {
    GAP(0x00, 0x02)
    Small<u16> id;  // in the sound library
};

}

constexpr Global<Group[12]> groups{0x8011F070};
constexpr s32 no_song = -1;

constexpr Global<u8> sound_groups_disabled{0x80151960};
constexpr Global<s32> loaded_sound_group{0x80151A6C};
constexpr Global<s32> song_resource{0x80151AD4};
constexpr Global<Ptr<void>> song_data{0x80151ADC};

constexpr Global<Ptr<void>> sound_project{0x80152464};
constexpr Global<u32> sound_samples{0x801525FC};
constexpr Global<Ptr<void>> sound_directory{0x80152690};
constexpr Global<Ptr<void>> sound_pool{0x801526D8};

GAME_ROUTINE(0x800979A0, void, sound_group_load)(s32 group)
{
    if (sound_groups_disabled || (sound_group_song != no_song && loaded_sound_group == group)) return;
    const Resource song = resource_load(u8(file::song + group), false, false, Storage::Fixed, nullptr);
    resource_retain(song);
    song_resource = song.number;
    song_data = song->data;

    const u16 id = groups[group].id;
    push_sound_group(sound_project, id, sound_samples, sound_directory, sound_pool);
    sound_group_song = start_group_song(id, u16(group), song_data, nullptr);
    loaded_sound_group = group;
}

GAME_ROUTINE(0x80096238, void, sound_group_unload)()
{
    if (sound_group_song == no_song) return;
    song_stop(sound_group_song);
    pop_sound_group();
    resource_unload(Resource{s16(song_resource)});
    sound_group_song = no_song;
}

}
