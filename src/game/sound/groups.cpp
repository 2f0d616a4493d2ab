/*
 * Loads the files that sound groups are built from, and swaps the music group together with its
 * song. Loading fetches the song's data, pushes the group and starts the song on it; unloading
 * goes the opposite way. Whether a group is loaded is told by sound_group_song, so no_song there
 * makes unloading do nothing.
 */
#include "game/sound/groups.h"

#include "game/core/data/files.h"
#include "game/core/data/resources.h"
#include "game/sound/library/data/registry.h"
#include "game/sound/library/songs/songs.h"

namespace game {

const Live<s32> loaded_sound_group{0x80151A6C};
const Live<s32> song_resource{0x80151AD4};
const Live<Ptr<void>> song_data{0x80151ADC};

const Live<Ptr<void>> sound_project_data{0x80152464}, sound_macro_data{0x801526D8}, sound_sample_directory{0x80152690};
const Live<u32> sound_sample_base{0x801525FC};

extern Routine<void()> unload_loaded_sound_group, forget_sound_group_song;

static Ptr<void> load_for_good(u8 id)
{
    // Retained and never unloaded here, since each pushed group is given these addresses again.
    const Resource resource = resource_load(id, false, false, Storage::Fixed, nullptr);
    resource_retain(resource);
    debug_noop(resource, 0, 0);
    return resource->data;
}

void load_sound_files()
{
    sound_project_data = load_for_good(file::sound_groups);
    sound_macro_data = load_for_good(file::sound_objects);
    sound_sample_directory = load_for_good(file::sample_directory);
    sound_sample_base = samples_on_cartridge;
}

void push_group(const SoundGroup& group)
{
    push_sound_group(sound_project_data, group.id, sound_sample_base, sound_sample_directory, sound_macro_data);
}

GAME_ROUTINE(0x800979A0, void, sound_group_load)(s32 group)
{
    // Asking for the group that is already playing changes nothing, so its song doesn't start
    // over.
    if (sound_groups_disabled || (sound_group_song != no_song && loaded_sound_group == group)) return;
    const Resource song = resource_load(u8(file::song + group), false, false, Storage::Fixed, nullptr);
    resource_retain(song);
    // The number is kept because unloading needs it to find the resource again.
    song_resource = song.number;
    song_data = song->data;

    push_group(music_groups[group]);
    sound_group_song = start_group_song(music_groups[group].id, u16(group), song_data, nullptr);
    loaded_sound_group = group;
}

GAME_ROUTINE(0x80096238, void, sound_group_unload)()
{
    if (sound_group_song == no_song) return;
    // The song stops first, while its instruments and its data are still there.
    song_stop(sound_group_song);
    pop_sound_group();
    resource_unload(Resource{s16(song_resource)});
    sound_group_song = no_song;
}

GAME_ROUTINE(0x800A4B48, void, unload_loaded_sound_group)() { sound_group_unload(); }
// Drops the mark without stopping or freeing anything. The same group can then be loaded anew.
GAME_ROUTINE(0x800A4CA8, void, forget_sound_group_song)() { sound_group_song = no_song; }

}
