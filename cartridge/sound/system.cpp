// What the game's sound system starts with.

#include "game/sound/system.h"
#include "cartridge/sound/bank.h"
#include "cartridge/sound/song.h"
#include "game/core/files.h"
#include "game/sound/groups.h"
#include "game/sound/listeners.h"
#include "game/sound/ranking.h"
#include "game/sound/sequences.h"
#include "game/sound/services.h"
#include "game/sound/slots.h"
#include "game/sound/startup.h"
#include "game/sound/thread.h"
#include <cmath>

namespace cartridge::sound {

using namespace game;

constexpr u16 effect_group = 1, music_group = 2;

static const Subject sound_system("sound system", [] {
    put(race_sounds_enabled, 1);
    put(requested_sound_group, no_group);
    put(sound_group_song, no_song);
    put(voice_generation, 1);
    put(sequence_generation, 1);
    put(slot_generation, 1);
    *room(sound_services) = {start_sound_rsp_task, wait_sound_rsp_task, set_sound_frame_callback, clear_sound_frame_callback,
                             dma_queue_submit,     rom_to_cart_address, sound_mem_alloc,          sound_mem_free};

    put(music_volume_scale, 1);
    put(slot_scale, 1);
    put(silent_sound_seconds, 1);
    put(least_heard_volume, 0.01);
    put(race_effects_fade, 0.25);
});

static const Subject sounds("sounds", [] {
    Bank bank;
    Sample click;
    for (int i = 0; i < 1000; ++i) click.values.push_back(s16(8000 * std::exp(-i / 150.0) * std::sin(i / 4.0)));
    const u16 macro = bank.add_macro(one_shot(bank.add_sample(click)));
    std::map<u16, Effect> effects;
    for (u16 id = 0; id < 120; ++id) effects[id] = {.object = macro};
    bank.add_effects(effect_group, effects);
    Orchestra orchestra;
    const Ptr<SoundGroup> groups = room(music_groups);
    for (u16 song = 0; song < music_groups.size(); ++song) {
        groups[song].id = music_group;
        orchestra.songs[song] = {};
        put_resource(file::song + song, song_file({}));
    }
    bank.add_songs(music_group, orchestra);
    room(base_sound_groups)->id = effect_group;

    const Bank::Files files = bank.files();
    put_resource(file::sound_groups, files.groups);
    put_resource(file::sound_objects, files.objects);
    put_resource(file::sample_directory, files.sample_directory);
    put_on_cartridge(samples_on_cartridge, files.samples);
});

}
