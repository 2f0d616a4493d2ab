/*
 * Turns requests for sounds into library calls that may be refused and tried again. A request
 * takes a node from the free list and files it as pending; with each tick apply_slot_changes goes
 * through these, and a node returns to the free list once its change is accepted, given up or made
 * pointless. Marks in the slots tie these steps together, and a budget limits the starts. While
 * the slots are disabled, before setup_voice_slots or after release_voice_slots, requests fail.
 */
#include "game/sound/slots/slots.h"

#include "game/sound/library/sounds.h"
#include "game/sound/pools.h"

#include <algorithm>
#include <cmath>

namespace game {

namespace {

// Between a queued stop and the release, in_use is 1 while id is 0: nobody can address the slot,
// yet it can't be given away.
struct VoiceSlot {
    Small<u8> in_use, started;
    Small<u8> stop_requested, key_off_sent, stop_all_mark;
    Small<u8> failed_this_tick;  // so that its later changes wait
    GAP(0x06, 0x08)
    s32 id;  // a generation above its number; 0 once nobody may ask anything of it
    s32 sound_id;
    s32 sound_handle;  // in the library
    GAP(0x14, 0x18)
};

enum class Change : u8 { Start = 0, Stop = 2, Levels = 3, Mono = 4 };

struct ChangeNode {
    Ptr<ChangeNode> next, previous;
    Small<Change> type;
    Small<u8> attempts;
    GAP(0x0A, 0x0C)
    Ptr<VoiceSlot> slot;  // null for mono, whose value stands in place of the volume
    SoundLevels values;
};

}

const Live<u8> voice_slots_enabled{0x80110284}, stop_all_slots_flag{0x8011028C};
const Live<Ptr<VoiceSlot>> voice_slots{0x80144C48};
const Live<s32> voice_slot_count{0x801460F4};
// Generation 5 in slot 3 gives the id 0x503. One byte for the number leaves room for 256 slots.
constexpr u32 number_bits = 8, number_mask = 0xFF, last_generation = 0xFFFFFF;

const Live<Ptr<ChangeNode>> change_nodes{0x80146100};
const Live<List> change_node_free_list{0x80146138}, pending_change_list{0x80146160};  // the newest first
constexpr s32 nodes_per_slot = 3;
constexpr u8 most_attempts = 10;

// A sound's voice needs some time to die away, so its slot pays for another start only five ticks after its release.
const Live<s32> slot_start_budget{0x80144DB8}, slot_releases_this_tick{0x801460C8};
const Live<s32[4]> slot_release_history{0x801460CC};

extern Routine<void(Ptr<ChangeNode> node)> queue_slot_change;
extern Routine<Ptr<ChangeNode>(Ptr<VoiceSlot> slot)> find_pending_param_change;
extern Routine<bool(VoiceSlot& slot, f32 volume, f32 pan)> start_slot_sound;
extern Routine<void()> forward_apply_slot_changes;
extern Routine<bool()> sound_records_all_idle;

static std::span<VoiceSlot> all_slots()
{
    return voice_slots_enabled ? std::span(&voice_slots[0], u32(voice_slot_count)) : std::span<VoiceSlot>();
}

static Ptr<VoiceSlot> find_slot(s32 id)
{
    const u32 number = u32(id) & number_mask;
    return id != no_slot && number < all_slots().size() && voice_slots[number].id == id ? address_of(voice_slots[number])
                                                                                        : nullptr;
}

static void free_slot(VoiceSlot& slot)
{
    slot.in_use = 0;
    slot.id = 0;
}

// The oldest first. The work may drop its node.
static void for_each_change(const auto& work)
{
    // The next node is read before the work runs, so the work may drop its own node but not that
    // one.
    for (Ptr<ChangeNode> node = pending_change_list->last.as<ChangeNode>(); node;) work(std::exchange(node, node->previous));
}

static void drop(Ptr<ChangeNode> node)
{
    list_remove(pending_change_list, node);
    insert_first(change_node_free_list, node);
}

static void drop_changes_of(Ptr<VoiceSlot> slot)
{
    for_each_change([&](Ptr<ChangeNode> node) {
        if (node->slot == slot) drop(node);
    });
}

// A stop for a sound that hasn't started needs no library: the waiting start, any levels and the
// stop itself, which is already in the list, are dropped, and the slot is free at once.
GAME_ROUTINE(0x800953CC, void, queue_slot_change, s4)(Ptr<ChangeNode> node)
{
    insert_first(pending_change_list, node);
    const Ptr<VoiceSlot> slot = node->slot;
    if (node->type != Change::Stop || slot->started) return;
    drop_changes_of(slot);
    free_slot(*slot);
}

static bool request(Change type, Ptr<VoiceSlot> slot, const SoundLevels& values = no_changes)
{
    const Ptr<ChangeNode> node = change_node_free_list->last.as<ChangeNode>();
    if (!voice_slots_enabled || !node) return false;
    list_remove(change_node_free_list, node);
    node->type = type;
    node->attempts = 0;
    node->slot = slot;
    node->values = values;
    queue_slot_change(node);
    return true;
}

GAME_ROUTINE(0x80095D04, s32, slot_request_start)(s32 sound, f32 volume, f32 pan)
{
    const std::span<VoiceSlot> slots = all_slots();
    const auto slot = std::ranges::find_if(slots, [](const VoiceSlot& slot) { return !slot.in_use; });
    if (sound == no_sound || slot == slots.end()) return no_slot;
    // The slot is claimed only when there is a node, so a failure leaves it free.
    if (!request(Change::Start, address_of(*slot), {volume, pan, unchanged, unchanged})) return no_slot;

    slot->in_use = 1;
    slot->started = slot->stop_requested = slot->key_off_sent = slot->stop_all_mark = slot->failed_this_tick = 0;
    slot->sound_id = sound;
    slot->sound_handle = no_handle;
    slot->id = s32(slot_generation << number_bits | u32(slot - slots.begin()));
    // Back to 1, not 0, as generation 0 in slot 0 would give the id 0 that marks a free slot.
    slot_generation = slot_generation < last_generation ? slot_generation + 1 : 1;
    return slot->id;
}

GAME_ROUTINE(0x80095924, void, slot_stop)(s32 id)
{
    const Ptr<VoiceSlot> slot = find_slot(id);
    // Without a node the id stays valid, so the stop can be asked for again.
    if (!slot || !request(Change::Stop, slot)) return;
    slot->stop_requested = 1;
    slot->id = 0;
}

GAME_ROUTINE(0x800956BC, Ptr<ChangeNode>, find_pending_param_change)(Ptr<VoiceSlot> slot)
{
    Ptr<ChangeNode> node = pending_change_list->last.as<ChangeNode>();
    while (node && (node->slot != slot || node->type != Change::Levels)) node = node->previous;
    return node;
}

// Waiting changes of one slot share a node: volume and then pan fill two of its fields, and the
// others stay unchanged. Without a free node the value is lost.
static void set_level(s32 id, f32 SoundLevels::* level, f32 value)
{
    const Ptr<VoiceSlot> slot = find_slot(id);
    if (!slot) return;
    if (!find_pending_param_change(slot)) request(Change::Levels, slot);
    if (const Ptr<ChangeNode> node = find_pending_param_change(slot)) node->values.*level = value;
}

GAME_ROUTINE(0x80095BFC, void, slot_set_volume)(s32 id, f32 value) { set_level(id, &SoundLevels::volume, value); }
GAME_ROUTINE(0x80095B10, void, slot_set_pan)(s32 id, f32 value) { set_level(id, &SoundLevels::pan, value); }
GAME_ROUTINE(0x80095A24, void, slot_set_span)(s32 id, f32 value) { set_level(id, &SoundLevels::span, value); }
GAME_ROUTINE(0x8009570C, void, slot_set_pitch)(s32 id, f32 value) { set_level(id, &SoundLevels::pitch, value); }

GAME_ROUTINE(0x800954A8, void, queue_mono_change)(s8 mono) { request(Change::Mono, nullptr, {f32(mono), 0, 0, 0}); }

GAME_ROUTINE(0x800958B8, void, mark_all_slots_for_stop)()
{
    for (VoiceSlot& slot : all_slots())
        if (slot.in_use) slot.stop_all_mark = 1;
    stop_all_slots_flag = 1;
}

static bool is_silent(const VoiceSlot& slot) { return sound_check_handle(slot.sound_handle) == no_handle; }

GAME_ROUTINE(0x800987E8, bool, slot_is_alive)(s32 id)
{
    const Ptr<VoiceSlot> slot = find_slot(id);
    return slot && (!slot->started || !is_silent(*slot));
}

GAME_ROUTINE(0x800FE73C, bool, sound_records_all_idle)()
{
    return std::ranges::none_of(all_slots(), [](const VoiceSlot& slot) { return bool(slot.in_use); });
}

s32 to_library(f32 value) { return std::max(truncate(std::nearbyint(value)), -1); }

static s32 volume_byte(f32 volume) { return to_library(volume * synth::full_volume); }
// -1 gives 0, 0 gives half of right_pan and 1 all of it.
static s32 direction_byte(f32 side) { return to_library((side + 1) * 0.5f * synth::right_pan); }
// One below the product, so that factor 2 stays under twice the centre; the floor of 0 keeps a
// factor of 0 from becoming -1.
static s32 pitch_factor(f32 pitch) { return to_library(std::max(pitch * synth::controller::centre - 1, 0.0f)); }

GAME_ROUTINE(0x80097AFC, bool, start_slot_sound, s0, f20, f22)(VoiceSlot& slot, f32 volume, f32 pan)
{
    slot.sound_handle = sound_start_fx(slot.sound_id, synth::no_byte, synth::no_byte);
    if (slot.sound_handle == no_handle) return false;
    sound_set_volume(slot.sound_handle, volume_byte(volume));
    sound_set_pan(slot.sound_handle, direction_byte(pan));
    slot.started = 1;
    return true;
}

// Counts towards the budget. queue_slot_change uses free_slot alone, since a slot that hasn't
// started has paid nothing.
static void release(VoiceSlot& slot)
{
    free_slot(slot);
    slot_releases_this_tick += 1;
}

static bool try_start(VoiceSlot& slot, const SoundLevels& levels)
{
    if (slot_start_budget <= 0 || !start_slot_sound(slot, levels.volume, levels.pan)) return false;
    slot_start_budget -= 1;
    return true;
}

// The key is released once, and after that each try only asks whether the sound has died away.
// Until then the answer is false, which keeps the node pending.
static bool try_stop(VoiceSlot& slot)
{
    if (slot.sound_handle != no_handle) {
        if (!slot.key_off_sent && sound_key_off(slot.sound_handle) != 0) return false;
        slot.key_off_sent = 1;
        if (!is_silent(slot)) return false;
    }
    release(slot);
    return true;
}

// The setters give 0 when they accept. After a refusal the whole node is tried again, including
// the values that were accepted before.
static bool try_levels(s32 handle, const SoundLevels& levels)
{
    if (handle == no_handle) return true;
    return (levels.volume == unchanged || sound_set_volume(handle, volume_byte(levels.volume)) == 0) &&
           (levels.pan == unchanged || sound_set_pan(handle, direction_byte(levels.pan)) == 0) &&
           (levels.span == unchanged || sound_set_span(handle, direction_byte(levels.span)) == 0) &&
           (levels.pitch == unchanged || sound_set_pitch_factor(handle, pitch_factor(levels.pitch)) == 0);
}

static bool try_change(const ChangeNode& node)
{
    switch (node.type) {
    case Change::Start: return try_start(*node.slot, node.values);
    case Change::Stop: return try_stop(*node.slot);
    case Change::Levels: return try_levels(node.slot->sound_handle, node.values);
    // Mono counts as done in any case, so apply doesn't reach its writes to the slot with a null
    // one.
    case Change::Mono: sound_set_mono_output(truncate(node.values.volume));
    }
    return true;
}

// A stop that is given up leaves its slot in use until the sound has ended.
static void apply(Ptr<ChangeNode> node)
{
    const Ptr<VoiceSlot> slot = node->slot;
    if (slot && slot->stop_requested && node->type != Change::Stop) return drop(node);
    // A change behind a failed one must wait. Levels behind a refused start would find no_handle,
    // count as done in try_levels and be lost.
    if (slot && slot->failed_this_tick) return;
    if (try_change(*node)) return drop(node);

    slot->failed_this_tick = 1;
    node->attempts += 1;
    // A start may wait for the budget however long; the others go with their tenth failure.
    if (node->attempts >= most_attempts && node->type != Change::Start) drop(node);
}

// Releases of tick 10 enter the first place of the history in tick 11, reach the fourth in tick 14
// and are added to the budget in tick 15.
static void refill_budget()
{
    s32 releases = std::exchange(*address_of(slot_releases_this_tick), 0);
    for (s32& earlier : slot_release_history) std::swap(earlier, releases);
    slot_start_budget += releases;
}

static void stop_some_marked_slots()
{
    // With 32 slots 7 may stop in a tick, with 4 slots 1. The flag falls once a pass gets to the
    // end within this allowance.
    s32 allowed = std::max(voice_slot_count / 4 - 1, 1);
    for (const VoiceSlot& slot : all_slots()) {
        if (!slot.in_use || !slot.stop_all_mark || slot.stop_requested) continue;
        if (allowed-- == 0) return;
        slot_stop(slot.id);
    }
    stop_all_slots_flag = 0;
}

// Ended sounds are released before the changes are tried, which drops what still waits for them.
// The marks of failure are cleared last, so that waiting changes get another try in the next tick.
GAME_ROUTINE(0x80097CA0, void, apply_slot_changes)()
{
    if (!voice_slots_enabled) return;
    refill_budget();
    if (stop_all_slots_flag) stop_some_marked_slots();
    for (VoiceSlot& slot : all_slots()) {
        if (!slot.in_use || !slot.started || !is_silent(slot)) continue;
        drop_changes_of(address_of(slot));
        release(slot);
    }
    for_each_change(apply);
    for (VoiceSlot& slot : all_slots()) slot.failed_this_tick = 0;
}

GAME_ROUTINE(0x80098554, void, forward_apply_slot_changes)() { apply_slot_changes(); }

GAME_ROUTINE(0x800A4CB8, void, setup_voice_slots)(s32 count)
{
    clear_list(pending_change_list);
    clear_list(change_node_free_list);
    voice_slot_count = count;
    voice_slots = allocate_records<VoiceSlot>(count);
    change_nodes = allocate_records<ChangeNode>(nodes_per_slot * count);
    for (s32 i = 0; i < nodes_per_slot * count; ++i) list_insert(change_node_free_list, address_of(change_nodes[i]), nullptr);

    slot_start_budget = count;
    slot_releases_this_tick = 0;
    std::ranges::fill(slot_release_history, 0);
    stop_all_slots_flag = 0;
    // Set last, because the other functions take it to mean that the arrays exist.
    voice_slots_enabled = 1;
}

GAME_ROUTINE(0x800A4B6C, void, release_voice_slots)()
{
    if (!voice_slots_enabled) return;
    // The wait below ends only through apply_slot_changes, so another thread must keep calling it.
    // The slots are disabled before their records are freed, so that all_slots is empty by then.
    mark_all_slots_for_stop();
    while (stop_all_slots_flag || pending_change_list->first) yield_hook();
    voice_slots_enabled = 0;
    heap_free(voice_slots);
    heap_free(change_nodes);
}

}
