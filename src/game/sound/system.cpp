#include "game/sound/system.h"

#include "game/core/heap.h"
#include "game/library/lists.h"

#include <algorithm>
#include <bit>

namespace game {

namespace {

struct Voice {
    GAP(0x00, 0x08)
    Ptr<List> list;
    s32 handle;
    GAP(0x10, 0x44)
};

struct Sequence {
    GAP(0x00, 0x08)
    s32 number;
    Small<u8> is_free, is_active;
    GAP(0x0E, 0x3C)
};

// Who listens in the world, or a sound that has a place there.
struct Slot {
    GAP(0x00, 0x08)
    Small<u8> is_free, is_active;
    GAP(0x0A, 0x0C)
};

struct SlotPool {
    Global<Ptr<void>> slots;
    Global<s32> count;
    Global<List> free, active;
    s32 slot_size;
};

}

constexpr Global<u8> started{0x8011023C};
constexpr Global<u32> started_voices{0x80146200}, started_slots{0x80149410};
constexpr Global<u8> lock_exists{0x80110274};
constexpr Global<Message> lock_message{0x80142768};

constexpr Global<Ptr<Voice>> voices{0x80110244};
constexpr Global<s32> voice_count{0x80110264};
constexpr Global<List> free_voices{0x80143FF8}, playing_voices{0x80144020}, pending_voices{0x80144C50};
constexpr Global<s32> handle_bits{0x801460F8}, handle_mask{0x80146104};

// The ranking of the voices.
constexpr Global<Ptr<void>> ranks{0x80110248};
constexpr s32 rank_size = 12;
constexpr Global<Ptr<void>[3]> rank_tree { 0x80143F58 };  // how two voices are compared, the number of entries, the first
constexpr Ptr<void> compare_priority{0x8009539C};
constexpr Global<u32> starts_due{0x8011024C}, stops_due{0x80110250};

constexpr s32 sequence_count = 6;
constexpr Global<Ptr<Sequence>> sequences{0x80110270};
constexpr Global<List> free_sequences{0x80149808}, active_sequences{0x80149860};

constexpr SlotPool listener_pool{Global<Ptr<void>>(0x8011025C), Global<s32>(0x80110268), Global<List>(0x80146170),
                                 Global<List>(0x80146188), 60};
constexpr SlotPool position_pool{Global<Ptr<void>>(0x80110260), Global<s32>(0x8011026C), Global<List>(0x801461B0),
                                 Global<List>(0x801461E8), 44};
constexpr Global<f32> slot_scale{0x80123F90};
constexpr Global<f32> pool_scale{0x80139318}, pool_distance{0x8013C090};
constexpr Global<u8> pool_option{0x801497E8};

constexpr Global<OSThread> thread_place{0x80034F00};
constexpr s32 thread_id = 10, thread_priority = 10;
constexpr u32 thread_stack_end = 0x800339F0;

extern Routine<u32(u32 value)> highest_bit_index;
extern Routine<void(Ptr<u32> record)> clear_two_words;

static Ptr<void> allocate(s32 size)
{
    const Ptr<void> block = heap_alloc(nullptr, u32(size));
    heap_block_ref(block, false);
    return block;
}

static void insert_first(List& list, Ptr<void> node) { list_insert(list, node, list.first); }

// An order that finds no room is dropped.
static void post(SoundOrder order, std::initializer_list<u32> values = {})
{
    Ptr<SoundCommand> command;
    {
        const Lock lock(sound_command_lock);
        command = alloc_sound_command();
        if (!command) return;
        command->order = order;
        std::ranges::copy(values, command->values);
    }
    if (!try_send(sound_thread_queue, command)) command->in_use = 0;
}

GAME_ROUTINE(0x80091B00, Ptr<SoundCommand>, alloc_sound_command)()
{
    const auto command = std::ranges::find_if(sound_commands, [](const SoundCommand& command) { return !command.in_use; });
    if (command == sound_commands.end()) return nullptr;
    command->in_use = 1;
    command->type = -1;
    return address_of(*command);
}

GAME_ROUTINE(0x800C9194, void, sound_post_load_group)(s32 group, u8 flag)
{
    post(SoundOrder::LoadGroup, {u32(group), u32(flag) << 24});
}

GAME_ROUTINE(0x800C87F4, void, sound_post_unload_group)() { post(SoundOrder::UnloadGroup); }
GAME_ROUTINE(0x800C878C, void, sound_post_stop_all)() { post(SoundOrder::StopAll); }

GAME_ROUTINE(0x800C9210, void, sound_post_volume_fade, f20, f22, s1, s2)(f32 volume, f32 seconds, u8 music, u8 effects)
{
    const f32 target = volume >= 0 ? std::min(volume, 1.0f) : 0.0f;
    const f32 time = seconds < 0 ? 0.0f : seconds;
    post(SoundOrder::FadeVolume, {std::bit_cast<u32>(target), std::bit_cast<u32>(time), u32(music) << 24 | u32(effects) << 16});
}

GAME_ROUTINE(0x800C92DC, void, sound_post_volume_fade_simple)(f32 volume, f32 seconds)
{
    sound_post_volume_fade(volume, seconds, 1, 0);
}

GAME_ROUTINE(0x800C93AC, void, sound_post_volume_fade_second)(f32 volume, f32 seconds)
{
    sound_post_volume_fade(volume, seconds, 0, 1);
}

// The game also leaves the result in v1, where nobody reads it.
GAME_ROUTINE(0x800C8738, u32, highest_bit_index)(u32 value) { return value ? u32(std::bit_width(value)) - 1 : 0; }

GAME_ROUTINE(0x800C8774, void, clear_two_words)(Ptr<u32> record) { record[1] = record[2] = 0; }

static void create_voices(s32 count)
{
    voice_count = count;
    voices = allocate(count * s32(sizeof(Voice))).as<Voice>();
    ranks = allocate(count * rank_size);
    clear_list(free_voices);
    clear_list(playing_voices);
    clear_list(pending_voices);
    for (s32 i = 0; i < count; ++i) {
        Voice& voice = voices[i];
        voice.handle = i;
        insert_first(free_voices, address_of(voice));
        voice.list = address_of(free_voices);
    }
    rank_tree[0] = compare_priority;
    rank_tree[1] = rank_tree[2] = nullptr;
    starts_due = stops_due = 0;

    handle_bits = s32(highest_bit_index(u32(count)));
    if (1 << handle_bits < count) handle_bits += 1;
    handle_mask = (1 << handle_bits) - 1;
}

static void create_sequences()
{
    sequences = allocate(sequence_count * s32(sizeof(Sequence))).as<Sequence>();
    clear_list(free_sequences);
    clear_list(active_sequences);
    for (s32 i = 0; i < sequence_count; ++i) {
        Sequence& sequence = sequences[i];
        sequence.number = i;
        sequence.is_free = 1;
        sequence.is_active = 0;
        insert_first(free_sequences, address_of(sequence));
    }
}

GAME_ROUTINE(0x800C8B8C, void, start_sound_system)
(u8 library_size, u8 voices, u8 slots, s32 listeners, s32 positions, f32 scale, f32 distance, s32 option)
{
    if (started && started_voices == voices && started_slots == slots) return;
    const bool thread_runs = started;
    stop_sound_system();
    started_voices = voices;
    started_slots = slots;
    for (SoundCommand& command : sound_commands) command.in_use = 0;
    create_lock_once(lock_exists, sound_command_lock, address_of(lock_message));

    sound_system_startup(library_size, voices, slots);
    if (!thread_runs) {
        osCreateThread(thread_place, thread_id, sound_thread, 0, thread_stack_end, thread_priority);
        osStartThread(thread_place);
    }
    create_voices(std::max(positions + voices, std::min(2 * voices, 64)));
    create_sequences();
    sound_alloc_slot_pools(listeners, positions, scale, distance, option);
    started = 1;
}

static void create_pool(const SlotPool& pool, s32 count)
{
    pool.count = count;
    const Ptr<void> slots = allocate(count * pool.slot_size);
    pool.slots = slots;
    for (s32 i = 0; i < count; ++i) {
        const Ptr<Slot> slot = (slots.as<u8>() + i * pool.slot_size).as<Slot>();
        slot->is_free = 1;
        slot->is_active = 0;
        insert_first(pool.free, slot);
    }
}

GAME_ROUTINE(0x800C84FC, void, sound_alloc_slot_pools)(s32 listeners, s32 positions, f32 scale, f32 distance, u8 option)
{
    for (const SlotPool* const pool : {&listener_pool, &position_pool}) {
        clear_list(pool->free);
        clear_list(pool->active);
    }
    if (listeners <= 0 || positions <= 0) return;
    create_pool(listener_pool, listeners);
    create_pool(position_pool, positions);
    pool_scale = scale * slot_scale;
    pool_distance = distance;
    pool_option = option;
}

GAME_ROUTINE(0x800C885C, void, sound_free_slot_pools)()
{
    for (const SlotPool* const pool : {&listener_pool, &position_pool}) {
        if (pool->slots) heap_free(pool->slots);
        pool->slots = nullptr;
    }
}

static bool orders_wait()
{
    return std::ranges::any_of(sound_commands, [](const SoundCommand& command) { return bool(command.in_use); });
}

GAME_ROUTINE(0x800C8918, void, stop_sound_system)()
{
    if (!started) return;
    sound_free_slot_pools();
    sound_post_unload_group();
    sound_post_stop_all();
    while (orders_wait()) yield_hook();
    started = 0;
    sound_shutdown();
    for (const Ptr<void> block : {Ptr<void>(voices), Ptr<void>(ranks), Ptr<void>(sequences)}) heap_free(block);
}

}
