#include "game/sound/library/data/registry.h"

#include "base/log.h"
#include "game/sound/library/run_state.h"
#include "game/sound/library/service_table.h"
#include "game/sound/library/voices/voices.h"

#include <map>
#include <set>
#include <vector>

namespace game::synth {

constexpr u32 most_groups = 128;
constexpr std::array<u32, object_kinds> most_objects{2048, 2048, 256, 256};
constexpr u32 longest_list = 0x4000;  // damaged data may never end one

namespace {

// Groups leave in the opposite order, so an object belongs to the first that brought it, and leaves with that.
template <class T> class Catalogue {
public:
    std::size_t size() const { return entries.size(); }
    void add(u16 id, const T& value, std::size_t group) { entries.try_emplace(id, value, group); }
    void remove_group(std::size_t group)
    {
        std::erase_if(entries, [&](const auto& entry) { return entry.second.second == group; });
    }
    T* find(u16 id)
    {
        const auto found = entries.find(id);
        return found == entries.end() ? nullptr : &found->second.first;
    }

private:
    std::map<u16, std::pair<T, std::size_t>> entries;
};

struct Effect {
    EffectEntry entry;
    u32 address;  // that it was copied from
};

struct Registry {
    std::vector<u32> groups;  // their chunks
    std::array<Catalogue<u32>, object_kinds> objects;
    Catalogue<Sample> samples;
    Catalogue<Effect> effects;
};

}

static RunState<Registry> registry;

static u32 find_chunk(u32 chain, u16 id)
{
    for (u32 i = 0; i < longest_list; ++i) {
        const Chunk chunk = read<Chunk>(chain);
        if (chunk.size == end_of_chain || chunk.size == 0) break;
        if (chunk.id == id) return chain;
        chain += chunk.size;
    }
    return 0;
}

constexpr u32 data_of(u32 chunk) { return chunk + u32(sizeof(Chunk)); }

// Of a list whose records begin with their id.
template <class Record, class Visit> static void for_each_record(u32 list, Visit visit)
{
    for (u32 i = 0; i < longest_list && read<Big<u16>>(list) != no_id; ++i, list += u32(sizeof(Record)))
        visit(read<Record>(list), list);
}

// Gives the number of those that are missing or have no room.
static u32 add_objects(ObjectKind kind, u32 ids, u32 pool)
{
    Catalogue<u32>& objects = registry->objects[kind];
    const u32 chain = pool + read<ObjectPool>(pool)[kind];
    u32 lacking = 0;
    for_each_record<Big<u16>>(ids, [&](u16 id, u32) {
        if (objects.find(id)) return;
        const u32 chunk = objects.size() < most_objects[kind] ? find_chunk(chain, id) : 0;
        if (chunk) objects.add(id, data_of(chunk), registry->groups.size());
        else ++lacking;
    });
    return lacking;
}

// The whole directory: a macro finds every sample in it, also one that its group doesn't name.
static void add_samples(u32 directory, u32 base)
{
    for_each_record<SampleEntry>(directory, [&](const SampleEntry& entry, u32) {
        const Sample sample{base + entry.offset,
                            {entry.key_and_rate},
                            entry.format_and_length >> 24 == Adpcm,
                            entry.format_and_length & 0xFFFFFF,
                            entry.loop_start,
                            entry.loop_length};
        registry->samples.add(entry.id, sample, registry->groups.size());
    });
}

static void add_effects(u32 list)
{
    for (u32 i = 0, count = read<EffectList>(list).count; i < count; ++i) {
        const u32 address = list + u32(sizeof(EffectList) + i * sizeof(EffectEntry));
        EffectEntry entry = read<EffectEntry>(address);
        entry.volume_group = usual_effect_group;
        registry->effects.add(entry.id, {entry, address}, registry->groups.size());
    }
}

static void add_group(u32 chunk, u32 samples, u32 directory, u32 pool)
{
    const u32 base = data_of(chunk);
    const Chunk head = read<Chunk>(chunk);
    const Group group = read<Group>(base);
    registry->groups.push_back(chunk);

    const u32 lacking = add_objects(Macros, base + group.macros, pool) + add_objects(Tables, base + group.tables, pool) +
                        add_objects(Keymaps, base + group.keymaps, pool) + add_objects(Layers, base + group.layers, pool);
    add_samples(directory, samples);
    if (head.type == EffectGroup) add_effects(base + group.programs);

    static std::set<u16> reported_groups;
    if (lacking && reported_groups.insert(head.id).second)
        base::log("[sound] group %u lacks %u of its objects", u32(head.id), lacking);
}

static void remove_group()
{
    const std::size_t group = registry->groups.size();
    for (Catalogue<u32>& objects : registry->objects) objects.remove_group(group);
    registry->samples.remove_group(group);
    registry->effects.remove_group(group);
    registry->groups.pop_back();
}

static u32 find_object(ObjectKind kind, u16 id)
{
    const u32* address = registry->objects[kind].find(id);
    return address ? *address : 0;
}

GAME_ROUTINE(0x80016C20, u32, lookup_macro)(u16 id) { return find_object(Macros, id); }
GAME_ROUTINE(0x80016E68, u32, lookup_table)(u16 id) { return find_object(Tables, id); }
GAME_ROUTINE(0x80016EE0, u32, lookup_keymap)(u16 id) { return find_object(Keymaps, id); }
u32 find_layers(u16 id) { return find_object(Layers, id); }

const Sample* find_sample(u16 id) { return registry->samples.find(id); }

EffectEntry* find_effect(u16 id)
{
    Effect* const effect = registry->effects.find(id);
    return effect ? &effect->entry : nullptr;
}

GAME_ROUTINE(0x80017040, u32, lookup_sfx)(u16 id)
{
    const Effect* const effect = registry->effects.find(id);
    return effect ? effect->address : 0;
}

std::optional<Orchestra> find_orchestra(u16 group_id, u16 song_id)
{
    const auto chunk = std::ranges::find(registry->groups, group_id, [](u32 each) -> u16 { return read<Chunk>(each).id; });
    if (chunk == registry->groups.end() || read<Chunk>(*chunk).type != SongGroup) return {};

    const u32 base = data_of(*chunk);
    const Group group = read<Group>(base);
    std::optional<Orchestra> found;
    for_each_record<SongEntry>(base + group.songs, [&](const SongEntry& song, u32 address) {
        if (!found && song.id == song_id) found = {base + group.programs, base + group.drums, address};
    });
    return found;
}

}

namespace game {

using namespace synth;

GAME_ROUTINE(0x8001536C, s32, push_sound_group)
(Ptr<void> groups, u16 group_id, u32 samples, Ptr<void> sample_directory, Ptr<void> objects)
{
    const LibraryLock lock;
    if (!sound_library_running || registry->groups.size() == most_groups) return 0;
    const u32 chunk = find_chunk(groups.address, group_id);
    if (chunk) add_group(chunk, sound_resolve_address(samples), sample_directory.address, objects.address);
    return chunk != 0;
}

GAME_ROUTINE(0x800154A4, s32, pop_sound_group)()
{
    const LibraryLock lock;
    if (!sound_library_running || registry->groups.empty()) return 0;
    remove_group();
    return 1;
}

}
