// What the game's sound system starts with, and its bank of sounds.

#include "game/sound/system.h"
#include "cartridge/sound/band.h"
#include "cartridge/sound/effects.h"
#include "game/core/data/files.h"
#include "game/sound/groups.h"
#include "game/sound/listeners.h"
#include "game/sound/sequences.h"
#include "game/sound/services.h"
#include "game/sound/slots/ranking.h"
#include "game/sound/slots/slots.h"
#include "game/sound/startup.h"
#include "game/sound/thread.h"
#include "game/vehicle/car_sounds.h"
#include "game/vehicle/stand_in/car_sounds.h"

namespace cartridge::sound {

using namespace game;

// The same two numbers go into the bank in compute_bank and into the groups in memory in the
// subject "sounds". Change them here alone, or the game's groups would ask for ids that the bank
// doesn't hold.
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
    put(race_effects_fade, 0.5);
});

// Effects and songs share one bank, so files() is called when both groups are in it. The band is
// told how many groups of music there are.
static Bank::Files compute_bank()
{
    Bank bank;
    bank.add_effects(effect_group, add_effects_to(bank));
    bank.add_songs(music_group, add_band_to(bank, music_groups.size()));
    return bank.files();
}

static const Subject sounds("sounds", [] {
    static const Bank::Files files = compute_bank();  // tests build many cartridges
    put_resource(file::sound_groups, files.groups);
    put_resource(file::sound_objects, files.objects);
    put_resource(file::sample_directory, files.sample_directory);
    put_on_cartridge(samples_on_cartridge, files.samples);

    // Each table gets its room before its fields are written.
    room(base_sound_groups)->id = effect_group;
    room(music_groups);
    for (SoundGroup& group : music_groups) group.id = music_group;

    room(car_engine_sounds);
    // Each entry is a pair, taken by reference so that the writes reach the table itself: first
    // the engine, then its intake.
    for (EngineSound(&sounds)[2] : car_engine_sounds) {
        sounds[0].sound = engine_sound;
        sounds[1].sound = intake_sound;
    }
    // The flags are seen as one byte for each sound, indexed by the sound's number. The four
    // sounds named here are marked with 1.
    const Ptr<u8> restarts = room<u8>(address_of(sound_restart_flags).address, sound_count);
    for (const s32 loop : {engine_sound, intake_sound, tyre_sound, ground_sound}) restarts[loop] = 1;
});

}
