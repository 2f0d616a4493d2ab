/*
 * Stands in for the console around the sound library: heap, cartridge, mixing and frame callbacks
 * are routines at fixed addresses, and replaced device calls collect the finished samples. A Rig
 * must be alive before start, which empties heap and cartridge and fills them again from a bank.
 * Each retrace then reports played buffers and runs the library's frame callback. All of it meets
 * in state, where tests set limits and read what was heard.
 */
#include "tests/game/sound/library/rig.h"

#include "audio/high_level_mixer.h"
#include "game/sound/library/data/registry.h"
#include "game/sound/library/output/output.h"
#include "game/sound/library/sounds.h"
#include "os/cartridge.h"

namespace rig {

constexpr Section section = Section::Added;
constexpr u32 heap_start = 0x80400000;

extern Routine<void(const OSTask& task)> mix;
GAME_ROUTINE(0x80901400, void, mix)(const OSTask& task)
{
    if (state.mixes)
        dravik::orvane_v1_task(memory, {task.data.as<orvane::SoundFrame>(), task.data_size, task.microcode_data.address});
}

extern Routine<void()> nothing;
GAME_ROUTINE(0x80901404, void, nothing)() {}

extern Routine<u32(Ptr<void()> callback)> start_frames;
GAME_ROUTINE(0x8090140C, u32, start_frames)(Ptr<void()> callback) { return (state.frame = callback).address; }

extern Routine<void(Ptr<void()> callback)> stop_frames;
GAME_ROUTINE(0x80901408, void, stop_frames)(Ptr<void()> callback)
{
    if (callback.address != state.frame.address) std::abort();
    state.frame = nullptr;
}

extern Routine<bool(Ptr<RomDmaRequest> requests, u16 count, Ptr<MessageQueue> done)> transfer;
GAME_ROUTINE(0x80901410, bool, transfer)(Ptr<RomDmaRequest> requests, u16 count, Ptr<MessageQueue> done)
{
    // Everything is copied before the message goes out, so whoever waits on the queue finds the
    // data complete. The mask undoes cartridge_address: 0xB0000100 reads from offset 0x100.
    for (const RomDmaRequest& request : std::span(&*requests, count))
        copy_from_cartridge(request.cartridge_address & 0x0FFFFFFF, request.destination, request.size);
    return try_send(*done, nullptr);
}

extern Routine<u32(u32 offset)> cartridge_address;
GAME_ROUTINE(0x80901414, u32, cartridge_address)(u32 offset) { return offset | 0xB0000000; }

extern Routine<Ptr<void>(u32 size, u32 alignment)> allocate;
GAME_ROUTINE(0x80901418, Ptr<void>, allocate)(u32 size, u32 alignment)
{
    if (alignment) state.used = (state.used + alignment - 1) / alignment * alignment;
    // Aligning can push used past room, and the unsigned difference would then wrap to a huge
    // number; min makes it zero.
    if (size > state.room - std::min(state.used, state.room)) return nullptr;
    // Blocks grow in steps of 16 bytes, so 100 bytes take 112, and their space is not used again
    // until start.
    return Ptr<void>(*state.blocks.insert(heap_start + std::exchange(state.used, state.used + (size + 15) / 16 * 16)).first);
}

extern Routine<void(Ptr<void> block)> give_back;
GAME_ROUTINE(0x8090141C, void, give_back)(Ptr<void> block)
{
    if (!state.blocks.erase(block.address)) std::abort();
}

static void hear(u8*, zarn_context* cpu)
{
    // a1 counts bytes. Left is the upper half of a word and right the lower, so 0x4000C000 is
    // heard as 0.5 and -0.5.
    for (const u32 both : std::span(&*Ptr<u32>(u32(cpu->r[reg::a0])), cpu->r[reg::a1] / sizeof(u32))) {
        state.heard[0].push_back(s16(both >> 16) / 32768.0);
        state.heard[1].push_back(s16(both) / 32768.0);
    }
}

static std::pair<const RoutineBase&, HostFunction*> devices[] = {
    {osAiSetNextBuffer, hear},
    {osAiSetFrequency, [](u8*, zarn_context* cpu) { cpu->r[reg::v0] = cpu->r[reg::a0]; }},
    {osSetEventMesg, [](u8*, zarn_context* cpu) { state.buffer_events = Ptr<MessageQueue>(u32(cpu->r[reg::a1])); }},
};

static void swap_devices()
{
    // After the first swap the table holds the former functions, so the second puts them back. Two
    // rigs alive at once would cancel each other.
    for (auto& [routine, function] : devices) std::swap(routine.instead, function);
}

Rig::Rig()
{
    state = {};
    swap_devices();
    sound_set_hw_callbacks({mix, nothing, start_frames, stop_frames, transfer, cartridge_address, allocate, give_back});
}

Rig::~Rig()
{
    swap_devices();
    miravon::cartridge = {};
}

Ptr<void> in_memory(const cartridge::File& file)
{
    const Ptr<void> place = allocate(file.size() + 1, 0);
    write_bytes(place, file.bytes);
    return place;
}

u32 on_cartridge(const cartridge::File& file)
{
    const std::size_t offset = state.cartridge.size();
    state.cartridge.insert(state.cartridge.end(), file.bytes.begin(), file.bytes.end());
    miravon::cartridge = state.cartridge;
    return u32(offset);
}

void start(const cartridge::sound::Bank::Files& files, u8 voices, u8 limit)
{
    set_sound_hw_flag();  // nobody needs to hear the end
    sound_exit();
    // Blocks are forgotten only after sound_exit, since give_back aborts on an address that is not
    // in the set.
    state.used = 0;
    state.blocks.clear();
    state.cartridge.clear();
    if (sound_init(rate, voices, limit, limit, 0, LargeSampleCache) != 0) std::abort();

    const u32 samples = on_cartridge(files.samples);
    const Ptr<void> groups = in_memory(files.groups), objects = in_memory(files.objects);
    const Ptr<void> directory = in_memory(files.sample_directory);
    for (const u16 group : {effect_group, song_group}) push_sound_group(groups, group, samples, directory, objects);
    sound_fade_group(127, 0, AllSongAndEffectGroups);
    for (int i = 0; i < 3; ++i) retrace();
}

void retrace()
{
    // A retrace lasts 367.5 samples, seldom a whole number of buffers. Subtracting two totals
    // counted from the beginning carries the remainder along instead of losing it each time.
    const auto buffers_after = [](u32 retraces) { return retraces * rate / 60 / orvane::frame_samples; };
    const u32 now = ++state.retraces;
    for (u32 i = buffers_after(now - 1); i < buffers_after(now); ++i) try_send(*state.buffer_events, nullptr);
    if (state.frame) state.frame();
}

}
