/*
 * Keeps the pushed groups as a stack of chunk addresses and passes their lists on to the objects,
 * samples and effects. A push finds the chunk, notes it and registers all it lists; a pop takes
 * the last chunk off and reads the same lists again to give everything back. What is registered
 * therefore stays balanced only while the group's data are unchanged in between. The search for a
 * song's programs and drums goes through the same stack.
 */
#include "game/sound/library/data/registry.h"

#include "base/log.h"
#include "game/sound/library/data/effect_lists.h"
#include "game/sound/library/data/objects.h"
#include "game/sound/library/data/samples.h"
#include "game/sound/library/lock.h"
#include "game/sound/library/run_state.h"

#include <set>
#include <vector>

namespace game::synth {

constexpr u32 most_groups = 128;

static RunState<std::vector<u32>> pushed_groups;  // their chunks

static void add_group(u32 chunk, u32 samples, u32 directory, u32 pool)
{
    const u32 base = data_of(chunk);
    const Chunk head = read<Chunk>(chunk);
    const Group group = read<Group>(base);
    register_group_macros(base + group.macros, pool);
    register_group_samples(base + group.samples, samples, directory);
    register_group_tables(base + group.tables, pool);
    register_group_keymaps(base + group.keymaps, pool);
    register_group_layers(base + group.layers, pool);
    // In a group of effects the field for programs leads to the EffectList instead.
    if (head.type == EffectGroup) register_group_sfx(head.id, base + group.programs);

    // Must follow the registrations, since it counts the listed ids that can't be looked up even
    // now.
    const u32 lacking = count_missing(Macros, base + group.macros) + count_missing(Tables, base + group.tables) +
                        count_missing(Keymaps, base + group.keymaps) + count_missing(Layers, base + group.layers);
    static std::set<u16> reported_groups;
    // The insertion succeeds once for each group id, so a group pushed again isn't logged again. A
    // group that lacks nothing is not noted.
    if (lacking && reported_groups.insert(head.id).second)
        base::log("[sound] group %u lacks %u of its objects", u32(head.id), lacking);
}

static bool is_effect_group_pushed(u16 id)
{
    return std::ranges::any_of(*pushed_groups, [&](u32 chunk) {
        const Chunk head = read<Chunk>(chunk);
        return head.type == EffectGroup && head.id == id;
    });
}

// A group can be pushed twice, and keeps its effects until it has left as often.
static void remove_group(u32 chunk)
{
    const u32 base = data_of(chunk);
    const Chunk head = read<Chunk>(chunk);
    const Group group = read<Group>(base);
    unregister_group_macros(base + group.macros);
    release_group_samples(base + group.samples);
    unregister_group_tables(base + group.tables);
    unregister_group_keymaps(base + group.keymaps);
    unregister_group_layers(base + group.layers);
    if (head.type == EffectGroup && !is_effect_group_pushed(head.id)) unregister_group_sfx(head.id);
}

std::optional<Orchestra> find_orchestra(u16 group_id, u16 song_id)
{
    // The search starts with the group pushed first. If that one has this id but isn't a group of
    // songs, nothing is found, even when a later one would fit.
    const auto chunk = std::ranges::find(*pushed_groups, group_id, [](u32 each) -> u16 { return read<Chunk>(each).id; });
    if (chunk == pushed_groups->end() || read<Chunk>(*chunk).type != SongGroup) return {};

    const u32 base = data_of(*chunk);
    const Group group = read<Group>(base);
    // The number of songs isn't stored, so the search runs until no_id, with longest_list as its
    // bound.
    const u32 song = find_record<SongEntry>(base + group.songs, longest_list, song_id);
    if (!song) return {};
    return Orchestra{base + group.programs, base + group.drums, song};
}

}

namespace game {

using namespace synth;

GAME_ROUTINE(0x8001536C, s32, push_sound_group)
(Ptr<void> groups, u16 group_id, u32 samples, Ptr<void> sample_directory, Ptr<void> objects)
{
    // The routines called below take this lock again, so it has to allow nesting.
    const LibraryLock lock;
    if (!sound_library_running || pushed_groups->size() == most_groups) return 0;
    const u32 chunk = find_sound_object_by_id(group_id, groups.address);
    if (!chunk) return 0;
    // From here the push counts as done. Objects that turn out to be missing are logged, but don't
    // undo it.
    pushed_groups->push_back(chunk);
    add_group(chunk, samples, sample_directory.address, objects.address);
    return 1;
}

GAME_ROUTINE(0x800154A4, s32, pop_sound_group)()
{
    const LibraryLock lock;
    if (!sound_library_running || pushed_groups->empty()) return 0;
    const u32 chunk = pushed_groups->back();
    // The chunk must leave before remove_group, which looks whether the same group of effects is
    // still pushed. Otherwise it would find the one that is leaving and keep its effects.
    pushed_groups->pop_back();
    remove_group(chunk);
    return 1;
}

}
