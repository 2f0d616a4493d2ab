#include "game/sound/library/output.h"

#include "game/sound/library/service_table.h"
#include "game/sound/library/tables.h"

namespace game::synth {

const Live<OSThread> output_thread_place{0x80038040};
const Live<MessageQueue> buffer_queue{0x800381F8};
const Live<Message[4]> buffer_slots{0x80038210};
const Live<u8> audio_halt{0x80038291};

constexpr s32 thread_id = 0, thread_priority = 122;
constexpr u32 stack_size = 1024;
constexpr s32 highest_low_rate = 22050;

namespace {

struct Output {
    Blocks memory;
    Ptr<u32> buffers;
    u32 count = 0, handed_over = 0;
};

}

static Output output;

extern Routine<void(u32)> audio_thread;

// It never waits for a buffer to be filled: the frames keep ahead of it.
GAME_ROUTINE(0x80010A40, void, audio_thread)(u32)
{
    for (;;) {
        osAiSetNextBuffer(output_buffer(output.handed_over), orvane::frame_samples * sizeof(u32));
        do receive(buffer_queue);
        while (audio_halt);
        output.handed_over = (output.handed_over + 1) % output.count;
    }
}

static bool output_runs() { return output_thread_place->companion != 0; }

bool start_output(bool long_frames)
{
    if (output_runs()) return true;
    output = {};
    output.count = (long_frames ? 24 : 16) / (synth_output_rate > highest_low_rate ? 1 : 2);
    output.buffers = output.memory.take<u32>(output.count * orvane::frame_samples);
    const Ptr<u8> stack = output.memory.take<u8>(stack_size);
    if (output.memory.lacks_any()) return output.memory.give_back(), false;

    audio_halt = 0;
    create_queue(buffer_queue, buffer_slots, buffer_slots.size());
    osSetEventMesg(OSEvent::Audio, address_of(buffer_queue), nullptr);
    osCreateThread(output_thread_place, thread_id, audio_thread, 0, (stack + stack_size).address, thread_priority);
    osStartThread(output_thread_place);
    return true;
}

void stop_output()
{
    if (!output_runs()) return;
    osDestroyThread(address_of(output_thread_place));
    output.memory.give_back();
}

bool output_is_halted() { return audio_halt != 0; }

u32 output_buffer_count() { return output.count; }
Ptr<u32> output_buffer(u32 index) { return output.buffers + index * orvane::frame_samples; }
u32 playing_output_buffer() { return (output.handed_over + output.count - 1) % output.count; }

}

namespace game {

GAME_ROUTINE(0x800205E4, void, set_sound_hw_flag)() { synth::audio_halt = 1; }

}
