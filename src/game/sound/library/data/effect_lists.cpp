/*
 * Keeps track of which effects each sound group brings, and finds an effect's entry by its number.
 * The entries stay where they are in the game's memory; a list holds their address and count, so
 * that memory must last until the list is unregistered. Adding and removing take the library's
 * lock.
 */
#include "game/sound/library/data/effect_lists.h"

#include "game/sound/library/lock.h"
#include "game/sound/library/run_state.h"
#include "game/sound/library/voices/volume_groups.h"

#include <vector>

namespace game::synth {

constexpr u32 most_effect_lists = 128;

namespace {

struct ListedEffects {
    u16 group_id, count;
    u32 entries;
};

}

static RunState<std::vector<ListedEffects>> effect_lists;

static auto find_effect_list(u16 group_id) { return std::ranges::find(*effect_lists, group_id, &ListedEffects::group_id); }

// Lists are searched in the order of registration, so an effect found in two comes from the
// earlier. 0 means that none has it.
GAME_ROUTINE(0x80017040, u32, lookup_sfx)(u16 effect)
{
    for (const ListedEffects& list : *effect_lists)
        if (const u32 entry = find_record<EffectEntry>(list.entries, list.count, effect)) return entry;
    return 0;
}

static void set_entry_group(u32 entry, u8 volume_group)
{
    EffectEntry changed = read<EffectEntry>(entry);
    changed.volume_group = volume_group;
    store(entry, changed);
}

void set_effect_group(u16 effect, u8 volume_group)
{
    if (const u32 entry = lookup_sfx(effect)) set_entry_group(entry, volume_group);
}

GAME_ROUTINE(0x800164D0, s32, register_sfx_directory)(u16 group_id, u16 count, u32 entries)
{
    const LibraryLock lock;
    // A group that is already listed is refused, as is a 129th list.
    if (find_effect_list(group_id) != effect_lists->end() || effect_lists->size() == most_effect_lists) return 0;
    // Overwrites the volume group in every entry, so what set_effect_group chose is lost when a
    // list is registered again.
    for (u32 i = 0; i < count; ++i) set_entry_group(entries + i * u32(sizeof(EffectEntry)), usual_effect_group);
    effect_lists->push_back({group_id, count, entries});
    return 1;
}

GAME_ROUTINE(0x8001661C, s32, unregister_sfx_directory)(u16 group_id)
{
    const LibraryLock lock;
    const auto known = find_effect_list(group_id);
    if (known == effect_lists->end()) return 0;
    effect_lists->erase(known);
    return 1;
}

GAME_ROUTINE(0x80015318, s32, register_group_sfx)(u16 group_id, u32 list)
{
    // The entries begin right behind the list's header, which holds their count.
    return register_sfx_directory(group_id, read<EffectList>(list).count, list + u32(sizeof(EffectList)));
}

GAME_ROUTINE(0x80015348, s32, unregister_group_sfx)(u16 group_id) { return unregister_sfx_directory(group_id); }

}
