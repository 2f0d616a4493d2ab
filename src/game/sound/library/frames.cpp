#include "game/sound/library/frames.h"

#include "game/sound/library/emitters.h"
#include "game/sound/library/output.h"
#include "game/sound/library/song_player.h"
#include "game/sound/library/sound_frames.h"
#include "game/sound/library/streams.h"
#include "game/sound/library/transfers.h"
#include "game/sound/library/voice_update.h"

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

namespace {

struct List {
    Ptr<SoundFrame> frames;
    u32 count = 0;
};

struct Beat {
    List newer, older;
    u32 longest_list = 0;
    s32 frames_per_tick = 0;

    std::optional<u32> next_buffer = {};
    u64 made = 0;
    bool mixer_runs = false;
};

}

static Beat beat;

void start_frames(Blocks& memory, u32 longest_list)
{
    const s32 frames_per_tick = std::max(truncate(f32(synth_output_rate) / ticks_per_second / frame_samples + 0.5f), 1);
    beat = {{memory.take<SoundFrame>(longest_list)}, {memory.take<SoundFrame>(longest_list)}, longest_list, frames_per_tick};
    pre_frame_hook = nullptr;
}

u64 sound_frames_made() { return beat.made; }

void wait_for_mixer()
{
    if (std::exchange(beat.mixer_runs, false)) services->wait_for_task();
}

static void start_mixer(const List& list)
{
    beat.mixer_runs = list.count > 0;
    if (!beat.mixer_runs) return;
    mixer_task = empty_task;
    mixer_task->data = list.frames;
    mixer_task->data_size = list.count;
    services->start_task(mixer_task);
}

static void tick()
{
    const s32 samples = beat.frames_per_tick * frame_samples;
    const s32 time = samples * 32000 / synth_output_rate * 8;
    play_songs(samples);
    update_voices(time);
    advance_volume_groups(time);
}

static void fill(List& list)
{
    const u32 playing = playing_output_buffer();
    u32 next = beat.next_buffer.value_or(playing);
    begin_sound_frames();
    if (next != playing)
        for (Voice& voice : voices()) voice.hardware.begin_list();

    for (list.count = 0; next != playing && list.count < beat.longest_list; next = (next + 1) % output_buffer_count()) {
        if (++beat.made % u32(beat.frames_per_tick) == 0) tick();
        write_sound_frame(list.frames[list.count++], output_buffer(next));
    }
    beat.next_buffer = next;
}

GAME_ROUTINE(0x80013DEC, void, synth_frame)()
{
    when_running([] {
        wait_for_mixer();  // its list is the one to be filled, and it may read what the hook writes
        if (const Ptr<void()> hook = pre_frame_hook) hook();
        sound3d_frame_update();

        std::swap(beat.newer, beat.older);
        begin_transfer_list();
        fill(beat.newer);
        send_transfer_list();

        stream_frame_update();
        stream_copy_guard_samples();
        start_mixer(beat.older);
    });
}

}
