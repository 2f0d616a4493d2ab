/*
 * Starts the sound library, fills it with the game's base groups and quiets it on shutdown. The
 * first start creates the task queue and two threads and loads the sound files; a later one
 * instead silences the library, pops its groups and initialises it again. sound_started, set
 * during a start and not cleared on shutdown, decides between the two.
 */
#include "game/sound/startup.h"

#include "game/sound/groups.h"
#include "game/sound/library/data/registry.h"
#include "game/sound/library/setup.h"
#include "game/sound/library/sounds.h"
#include "game/sound/services.h"
#include "game/sound/slots/slots.h"
#include "game/sound/upwards.h"

namespace game {

const Live<u8> sound_started{0x8011EAA4};
constexpr Global<Message> sound_task_message{0x8015276C};
constexpr Global<OSThread> transfer_thread{0x80035260}, frame_thread{0x800350B0};
constexpr s32 transfer_thread_id = 3, transfer_priority = 10, frame_thread_id = 9, frame_priority = 9;
// osCreateThread takes the upper end of a stack, as it grows downwards.
constexpr u32 transfer_stack_end = 0x80033EA0, frame_stack_end = 0x8002F660;

constexpr u32 sample_rate = 22050;

static void start_services()
{
    create_queue(sound_task_done, address_of(sound_task_message), 1);
    osCreateThread(transfer_thread, transfer_thread_id, dma_queue_thread, 0, transfer_stack_end, transfer_priority);
    osStartThread(transfer_thread);
    osCreateThread(frame_thread, frame_thread_id, sound_frame_thread, 0, frame_stack_end, frame_priority);
    osStartThread(frame_thread);

    unload_scene();
    load_sound_files();
    sound_set_hw_callbacks(sound_services);
}

static void silence_library()
{
    sound_stop_all();
    while (!sound_all_voices_idle()) yield_hook();
}

static void leave_library()
{
    silence_library();
    // Startup pushes one group for each entry of base_sound_groups, so the same number is popped.
    for (u32 i = 0; i < base_sound_groups.size(); ++i) pop_sound_group();
    sound_exit_keep_thread();
}

GAME_ROUTINE(0x800A5D34, void, sound_system_startup)(u8 voices, s32 effect_limit, s32 music_limit)
{
    sound_groups_disabled = music_limit <= 0;
    const u32 flags = sound_groups_disabled ? SmallSampleCache : LargeSampleCache;
    // Both choices rest on the previous start, so sound_started is set only after them.
    if (sound_started) leave_library();
    else start_services();
    (sound_started ? sound_reinit : sound_init)(sample_rate, voices, music_limit, effect_limit, 0, flags);
    sound_started = 1;

    for (const SoundGroup& group : base_sound_groups) push_group(group);
    sound_fade_group(synth::full_volume, 0, AllSongAndEffectGroups);
    sound_fade_groups_21_22(synth::full_volume, 0, 1, 1);
    setup_voice_slots(effect_limit);
    sound_group_song = no_song;
}

GAME_ROUTINE(0x800A4C54, void, sound_shutdown)()
{
    release_voice_slots();
    sound_group_unload();
    silence_library();
}

}
