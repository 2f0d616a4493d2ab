#include "game/sound/library/output/output.h"

#include "game/sound/library/data/tables.h"
#include "game/sound/library/service_table.h"

namespace game::synth {

const Live<OSThread> output_thread_place{0x80038040};
const Live<MessageQueue> buffer_queue{0x800381F8};
const Live<Message[4]> buffer_slots{0x80038210};
const Live<u8> audio_halt{0x80038291};

constexpr s32 thread_id = 0, thread_priority = 122;
constexpr u32 stack_size = 1024;
constexpr u32 device_alignment = 128;
constexpr s32 highest_low_rate = 22050;
constexpr u32 most_owed = 3;  // beyond these the device has run dry, and making up for it would only delay every sound

namespace {

struct Output {
    Blocks memory;
    Ptr<u32> buffers;
    u32 count = 0;
    u64 handed_over = 0;
    u32 owed = 0;  // buffers that the console has asked for
    std::optional<u64> first_unmixed;
};

}

static Output output;

extern Routine<void(u32)> audio_thread;

static void play(u64 number) { osAiSetNextBuffer(output_buffer(number), orvane::frame_samples * sizeof(u32)); }

// On the console the frames always keep ahead. A PC can stall, and then asks for more buffers at once than are mixed.
static void hand_over()
{
    for (; output.owed > 0 && output.handed_over + 1 != output.first_unmixed && !audio_halt; --output.owed)
        play(++output.handed_over);
}

void hold_back_output(std::optional<u64> first_unmixed)
{
    output.first_unmixed = first_unmixed;
    hand_over();
}

GAME_ROUTINE(0x80010A40, void, audio_thread)(u32)
{
    play(output.handed_over);
    for (;;) {
        receive(buffer_queue);
        output.owed = std::min(output.owed + 1, most_owed);
        hand_over();
    }
}

static bool output_runs() { return output_thread_place->companion != 0; }

bool start_output(bool long_frames)
{
    if (output_runs()) return true;
    output = {};
    output.count = (long_frames ? 24 : 16) / (synth_output_rate > highest_low_rate ? 1 : 2);
    output.buffers = output.memory.take<u32>(output.count * orvane::frame_samples, device_alignment);
    const Ptr<u8> stack = output.memory.take<u8>(stack_size, device_alignment);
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
Ptr<u32> output_buffer(u64 number) { return output.buffers + u32(number % output.count) * orvane::frame_samples; }
u64 last_output_buffer() { return output.handed_over; }

}

namespace game {

GAME_ROUTINE(0x80014D1C, void, sound_set_pause_flag)() { synth::audio_halt = 1; }
GAME_ROUTINE(0x800205E4, void, set_sound_hw_flag)() { sound_set_pause_flag(); }

}
