/*
 * Starts and stops what the sound thread works on: commands, library, voices, ranking, sequences
 * and the pools for listeners and positions. A start with other limits first stops what runs and
 * then builds it up again, while lock and thread are kept from the first start. A stop frees the
 * pools, posts its orders to the sound thread, waits until these are carried out, then shuts the
 * library down and frees the records.
 */
#include "game/sound/system.h"

#include "game/sound/listeners.h"
#include "game/sound/positions.h"
#include "game/sound/sequences.h"
#include "game/sound/slots/ranking.h"
#include "game/sound/startup.h"
#include "game/sound/thread.h"

#include <algorithm>

namespace game {

const Live<u32> sound_music_limit{0x80149410};
const Live<u8> lock_exists{0x80110274};
constexpr Global<Message> lock_message{0x80142768};

const Live<s32> listener_count{0x80110268}, position_count{0x8011026C};
const Live<f32> pool_scale{0x80139318}, pool_distance{0x8013C090};
const Live<u8> pool_option{0x801497E8};

constexpr Global<OSThread> thread_place{0x80034F00};
constexpr s32 thread_id = 10, thread_priority = 10;
constexpr u32 thread_stack_end = 0x800339F0;

GAME_ROUTINE(0x800C8B8C, void, start_sound_system)
(u8 voices, u8 effect_limit, u8 music_limit, s32 listeners, s32 positions, f32 scale, f32 distance, s32 option)
{
    if (sound_system_started && sound_effect_limit == effect_limit && sound_music_limit == music_limit) return;
    // Lock and thread are made together once, so lock_exists tells of both. It is read before
    // create_lock_once, or the thread would never be started.
    const bool thread_runs = lock_exists;
    stop_sound_system();
    sound_effect_limit = effect_limit;
    sound_music_limit = music_limit;
    for (SoundCommand& command : sound_commands) command.in_use = 0;
    create_lock_once(lock_exists, sound_command_lock, address_of(lock_message));

    sound_system_startup(voices, effect_limit, music_limit);
    if (!thread_runs) {
        osCreateThread(thread_place, thread_id, sound_thread, 0, thread_stack_end, thread_priority);
        osStartThread(thread_place);
    }
    // With 24 effects and 16 positions, max(40, min(48, 64)) gives 48 voices. With 40 effects and
    // 10 positions it is 64.
    create_voices(std::max(positions + effect_limit, std::min(2 * effect_limit, 64)));
    create_ranking();
    create_sequences();
    sound_alloc_slot_pools(listeners, positions, scale, distance, option);
    sound_system_started = 1;
}

GAME_ROUTINE(0x800C84FC, void, sound_alloc_slot_pools)(s32 listeners, s32 positions, f32 scale, f32 distance, u8 option)
{
    sound_listeners.clear();
    sound_positions.clear();
    // Without room for both, neither pool is made, and the earlier counts and settings stay.
    if (listeners <= 0 || positions <= 0) return;
    listener_count = listeners;
    sound_listeners.create(listeners);
    position_count = positions;
    sound_positions.create(positions);
    pool_scale = scale * slot_scale;
    pool_distance = distance;
    pool_option = option;
}

GAME_ROUTINE(0x800C885C, void, sound_free_slot_pools)()
{
    const Lock lock(sound_command_lock);

    // Sounds that go on must not give their positions back into what is freed here.
    for_each_in<Sound3DEntry>(sound_positions.active, [](const Sound3DEntry& entry) {
        if (const Ptr<SoundVoice> voice = lookup_sound_handle(entry.handle)) voice->attached_record = nullptr;
    });
    sound_listeners.destroy();
    sound_positions.destroy();
}

static bool orders_wait()
{
    // The sound thread clears in_use when an order is done, so waiting for this on that thread
    // would not end.
    return std::ranges::any_of(sound_commands, [](const SoundCommand& command) { return bool(command.in_use); });
}

GAME_ROUTINE(0x800C8918, void, stop_sound_system)()
{
    if (!sound_system_started) return;
    sound_free_slot_pools();
    sound_post_unload_group();
    sound_post_stop_all();
    while (orders_wait()) yield_hook();
    // stop_all on the sound thread reaches the voices only while this is set, so it is cleared
    // after the wait.
    sound_system_started = 0;
    sound_shutdown();
    free_voice_records();
    free_ranking();
    sound_sequences.destroy();
}

}
