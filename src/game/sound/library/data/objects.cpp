/*
 * Keeps one map for each kind of object, from an id to the address of its data and a count of its
 * uses. A group's lists of ids are walked twice. When the group comes, each id is looked for in
 * the group's own pool, then among the objects already known, and registered with what was found.
 * When it goes, each id is taken back once. Lookups read the same maps, so an id is found from its
 * first registration until its last use is taken back.
 */
#include "game/sound/library/data/objects.h"

#include "game/sound/library/lock.h"
#include "game/sound/library/run_state.h"

#include <map>

namespace game::synth {

// In the order of ObjectKind. The limits count different ids, not uses.
constexpr std::array<u32, object_kinds> most_objects{2048, 2048, 256, 256};

namespace {

struct SoundObject {
    u32 data;
    // The number of entries at data for a layer; the other kinds leave it 0.
    u16 layers;
    u32 uses = 1;
};

}

static RunState<std::array<std::map<u16, SoundObject>, object_kinds>> objects;

static const SoundObject* find_object(ObjectKind kind, u16 id)
{
    const auto found = (*objects)[kind].find(id);
    return found == (*objects)[kind].end() ? nullptr : &found->second;
}

static u32 data_of_object(ObjectKind kind, u16 id)
{
    const SoundObject* const object = find_object(kind, id);
    return object ? object->data : 0;
}

GAME_ROUTINE(0x80016C20, u32, lookup_macro)(u16 id) { return data_of_object(Macros, id); }
GAME_ROUTINE(0x80016E68, u32, lookup_table)(u16 id) { return data_of_object(Tables, id); }
GAME_ROUTINE(0x80016EE0, u32, lookup_keymap)(u16 id) { return data_of_object(Keymaps, id); }

GAME_ROUTINE(0x80016F80, u32, lookup_layer)(u16 id, Ptr<u16> count)
{
    const SoundObject* const object = find_object(Layers, id);
    // For an unknown id the count stays as it was, so the returned address must be looked at
    // first.
    if (object) *count = object->layers;
    return object ? object->data : 0;
}

static s32 add_object(ObjectKind kind, u16 id, u32 data, u16 layers = 0)
{
    const LibraryLock lock;
    auto& known = (*objects)[kind];
    // This comes before the test for room, so a full map still counts further uses. Registering id
    // 5 with address A and then with B leaves A, with two uses.
    if (const auto found = known.find(id); found != known.end()) return ++found->second.uses, 0;
    return known.size() < most_objects[kind] && known.try_emplace(id, data, layers).second;
}

static s32 take_back_object(ObjectKind kind, u16 id)
{
    const LibraryLock lock;
    auto& known = (*objects)[kind];
    const auto found = known.find(id);
    // A stored object has at least one use, so the count can't pass below 0. From 2 it goes to 1
    // and the object stays; from 1 it goes to 0 and the object is erased.
    if (found == known.end() || --found->second.uses > 0) return 0;
    known.erase(found);
    return 1;
}

GAME_ROUTINE(0x8001671C, s32, register_macro)(u16 id, u32 data) { return add_object(Macros, id, data); }
GAME_ROUTINE(0x80015D68, s32, register_table)(u16 id, u32 data) { return add_object(Tables, id, data); }
GAME_ROUTINE(0x80015720, s32, register_keymap)(u16 id, u32 data) { return add_object(Keymaps, id, data); }
GAME_ROUTINE(0x80015A0C, s32, register_layer)(u16 id, u32 entries, u16 count) { return add_object(Layers, id, entries, count); }

GAME_ROUTINE(0x80016998, s32, unregister_macro)(u16 id) { return take_back_object(Macros, id), 0; }
GAME_ROUTINE(0x80015F28, s32, unregister_table)(u16 id) { return take_back_object(Tables, id); }
GAME_ROUTINE(0x800158D8, s32, unregister_keymap)(u16 id) { return take_back_object(Keymaps, id); }
GAME_ROUTINE(0x80015C0C, s32, unregister_layer)(u16 id) { return take_back_object(Layers, id); }

GAME_ROUTINE(0x80014E1C, u32, find_sound_object_by_id)(u16 id, u32 chain)
{
    for (u32 i = 0; i < longest_list; ++i) {
        const Chunk chunk = read<Chunk>(chain);
        // A size of 0 would lead back to the same chunk. Outside the memory the size reads as
        // end_of_chain, so a wrong address ends the search here, too.
        if (chunk.size == end_of_chain || chunk.size == 0) break;
        if (chunk.id == id) return chain;
        // Sizes count from the chunk's own start: one at 0x1000 with size 0x20 is followed by one
        // at 0x1020.
        chain += chunk.size;
    }
    return 0;
}

static u32 find_in_pool(ObjectKind kind, u16 id, u32 pool)
{
    // A pool begins with one offset for each kind, counted from the pool itself. That of the
    // keymaps, kind 2, is read at pool + 8.
    return find_sound_object_by_id(id, pool + read<ObjectPool>(pool)[kind]);
}

GAME_ROUTINE(0x80014E64, u32, find_pool_macro)(u16 id, u32 pool) { return find_in_pool(Macros, id, pool); }
GAME_ROUTINE(0x80014E90, u32, find_pool_table)(u16 id, u32 pool) { return find_in_pool(Tables, id, pool); }
GAME_ROUTINE(0x80014EBC, u32, find_pool_keymap)(u16 id, u32 pool) { return find_in_pool(Keymaps, id, pool); }
GAME_ROUTINE(0x80014EE8, u32, find_pool_layer)(u16 id, u32 pool) { return find_in_pool(Layers, id, pool); }

// What only an earlier group's pool has is used once more. Else it would go with this group, which takes back its whole list.
static void register_listed(u32 ids, u32 pool, const Routine<u32(u16, u32)>& find, const Routine<u32(u16)>& lookup,
                            const Routine<s32(u16, u32)>& register_one)
{
    for_each_record<Big<u16>>(ids, [&](u16 id, u32) {
        const u32 chunk = find(id, pool), data = chunk ? data_of(chunk) : lookup(id);
        if (data) register_one(id, data);
    });
}

GAME_ROUTINE(0x80014F14, void, register_group_macros)(u32 ids, u32 pool)
{
    register_listed(ids, pool, find_pool_macro, lookup_macro, register_macro);
}

GAME_ROUTINE(0x80014F80, void, register_group_tables)(u32 ids, u32 pool)
{
    register_listed(ids, pool, find_pool_table, lookup_table, register_table);
}

GAME_ROUTINE(0x80014FEC, void, register_group_keymaps)(u32 ids, u32 pool)
{
    register_listed(ids, pool, find_pool_keymap, lookup_keymap, register_keymap);
}

GAME_ROUTINE(0x80015058, void, register_group_layers)(u32 ids, u32 pool)
{
    const Local<u16> count;
    for_each_record<Big<u16>>(ids, [&](u16 id, u32) {
        const u32 chunk = find_pool_layer(id, pool);
        if (chunk) *count = read<LayerList>(data_of(chunk)).count;
        // The entries start behind the chunk's 8 bytes and the list's 4, at chunk + 12. If the id
        // is found nowhere this is 0, and the count left over from the id before is not used.
        const u32 entries = chunk ? data_of(chunk) + u32(sizeof(LayerList)) : lookup_layer(id, count);
        if (entries) register_layer(id, entries, *count);
    });
}

static void unregister_listed(u32 ids, const Routine<s32(u16)>& unregister_one)
{
    for_each_record<Big<u16>>(ids, [&](u16 id, u32) { unregister_one(id); });
}

GAME_ROUTINE(0x800150C8, void, unregister_group_macros)(u32 ids) { unregister_listed(ids, unregister_macro); }
GAME_ROUTINE(0x80015120, void, unregister_group_tables)(u32 ids) { unregister_listed(ids, unregister_table); }
GAME_ROUTINE(0x80015178, void, unregister_group_keymaps)(u32 ids) { unregister_listed(ids, unregister_keymap); }
GAME_ROUTINE(0x800151D0, void, unregister_group_layers)(u32 ids) { unregister_listed(ids, unregister_layer); }

u32 count_missing(ObjectKind kind, u32 ids)
{
    u32 missing = 0;
    // This asks the maps and not the pool, so an object that another group brought isn't missing.
    // An id listed twice counts twice.
    for_each_record<Big<u16>>(ids, [&](u16 id, u32) { missing += !find_object(kind, id); });
    return missing;
}

}
