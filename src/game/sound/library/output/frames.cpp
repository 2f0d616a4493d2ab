#include "game/sound/library/output/frames.h"

#include "game/sound/library/data/transfers.h"
#include "game/sound/library/output/output.h"
#include "game/sound/library/output/sound_frames.h"
#include "game/sound/library/places/emitters.h"
#include "game/sound/library/run_state.h"
#include "game/sound/library/songs/song_player.h"
#include "game/sound/library/speech/streams.h"
#include "game/sound/library/voices/voice_update.h"

namespace game::synth {

using orvane::frame_samples, orvane::SoundFrame;

const Live<OSTask> mixer_task{0x800382F8};

constexpr OSTask empty_task = [] {
    OSTask task{};
    task.type = 2;
    task.boot_code = Ptr<void>(0x80027DD0), task.boot_code_size = 0xD0;
    task.microcode = Ptr<void>(0x8002A050), task.microcode_size = 0x1000;
    task.microcode_data = Ptr<void>(0x8002E210), task.microcode_data_size = 0x800;
    return task;
}();

constexpr f32 ticks_per_second = 60;  // about

extern Routine<void()> tick_noop;  // does nothing: mods follow the library's beat by it

namespace {

struct Beat {
    Ptr<SoundFrame> list;
    u32 longest_list = 0;
    s32 frames_per_tick = 0;

    std::optional<u64> next_buffer = {};
    u64 made = 0;
    bool mixer_runs = false;
};

}

static RunState<Beat> beat;

void start_frames(Blocks& memory, u32 longest_list)
{
    const s32 frames_per_tick = std::max(truncate(f32(synth_output_rate) / ticks_per_second / frame_samples + 0.5f), 1);
    *beat = {memory.take<SoundFrame>(longest_list), longest_list, frames_per_tick};
    pre_frame_hook = nullptr;
}

u64 sound_frames_made() { return beat->made; }

void wait_for_mixer()
{
    if (std::exchange(beat->mixer_runs, false)) services->wait_for_task();
}

static void start_mixer(u32 frame_count)
{
    beat->mixer_runs = frame_count > 0;
    if (!beat->mixer_runs) return;
    mixer_task = empty_task;
    mixer_task->data = beat->list;
    mixer_task->data_size = frame_count;
    services->start_task(mixer_task);
}

GAME_ROUTINE(0x80014D14, void, tick_noop)() {}

static void tick()
{
    const s32 samples = beat->frames_per_tick * frame_samples;
    const s32 time = samples * 32000 / synth_output_rate * 8;
    play_songs(samples);
    update_voices(time);
    advance_volume_groups(time);
    tick_noop();
}

// The console's library fills the whole ring, and mixes a list only at the next retrace. Here it is mixed at once, so the
// frames can keep a retrace less ahead with the same time to spare, and each sound is heard that much sooner.
static u64 first_buffer_to_leave()
{
    // A restart at a higher rate keeps the short ring of the first.
    const u32 left_out = std::min(u32(beat->frames_per_tick), output_buffer_count() / 2);
    return last_output_buffer() + output_buffer_count() - 1 - left_out;
}

// The mixer must be done with the list before. Gives the number of sound frames.
static u32 fill_list()
{
    u64 next = beat->next_buffer.value_or(first_buffer_to_leave());
    hold_back_output(next);

    const u64 end = first_buffer_to_leave();
    u32 count = 0;
    begin_sound_frames();
    if (next < end)
        for (Voice& voice : voices()) voice.hardware.begin_list();

    for (; next < end && count < beat->longest_list; ++next) {
        if (++beat->made % u32(beat->frames_per_tick) == 0) tick();
        write_sound_frame(beat->list[count++], output_buffer(next));
    }
    beat->next_buffer = next;
    return count;
}

GAME_ROUTINE(0x80013DEC, void, synth_frame)()
{
    const LockBy<synth_lock, synth_unlock> lock;
    if (!sound_library_running) return;
    wait_for_mixer();  // its list is the one to be filled, and it may read what the hook writes
    if (const Ptr<void()> hook = pre_frame_hook) hook();
    sound3d_frame_update();

    begin_transfer_list();
    const u32 frame_count = fill_list();
    run_transfer_list();

    stream_frame_update();
    stream_copy_guard_samples();
    start_mixer(frame_count);
}

}
