/*
 * Keeps a list of sample directories and counts the uses of each sample in the directory's own
 * records. Registering a directory sets these counts to 0 and writes the address of every sample.
 * Groups then use and release samples by id, and the release that leaves no sample of a directory
 * in use also removes the directory. Lookups go through the directories from the first registered
 * to the last.
 */
#include "game/sound/library/data/samples.h"

#include "game/sound/library/lock.h"
#include "game/sound/library/run_state.h"
#include "game/sound/library/service_table.h"

#include <ranges>

namespace game::synth {

constexpr u32 most_directories = 8;

namespace {

struct SampleDirectory {
    // The address of the first record, by which the directory is known, and what the offsets of
    // its samples are added to.
    u32 entries, base;
};

}

static RunState<std::vector<SampleDirectory>> directories;

// They do nothing: mods follow by them which samples are used.
extern Routine<void(u16 id, u32 entry)> sample_use_noop, sample_release_noop;
GAME_ROUTINE(0x80014CFC, void, sample_use_noop)(u16, u32) {}
GAME_ROUTINE(0x80014D08, void, sample_release_noop)(u16, u32) {}

static auto find_directory(u32 directory) { return std::ranges::find(*directories, directory, &SampleDirectory::entries); }

GAME_ROUTINE(0x80016CF0, s32, lookup_sample)(u16 id, SampleInfo& info)
{
    for (const SampleDirectory& directory : *directories) {
        const u32 address = find_record<SampleEntry>(directory.entries, longest_list, id);
        if (!address) continue;
        const SampleEntry entry = read<SampleEntry>(address);
        info.tuning = {entry.key_and_rate};
        info.address = entry.address;
        info.start = 0;
        // The low 24 bits are the length and the high 8 the format: 0x03000100 is Adpcm with
        // length 256.
        info.length = entry.format_and_length & 0xFFFFFF;
        info.loop_start = entry.loop_start;
        info.loop_length = entry.loop_length;
        info.format = SampleFormat(entry.format_and_length >> 24);
        return 0;
    }
    // The info is left as it was.
    return -1;
}

// A macro finds every sample, also one that no group names, so all get their addresses.
GAME_ROUTINE(0x8001605C, s32, register_sample_directory)(u32 directory, u32 base)
{
    const LibraryLock lock;
    // A known directory must not be prepared again: that would set the counts of groups still
    // pushed back to 0. It also keeps its first base.
    if (find_directory(directory) != directories->end()) return 1;
    if (directories->size() == most_directories) return 0;
    // The entry is a copy, so the changes reach the directory only through store.
    for_each_record<SampleEntry>(directory, [&](SampleEntry entry, u32 address) {
        entry.uses = 0;
        entry.address = base + entry.offset;
        store(address, entry);
    });
    directories->push_back({directory, base});
    return 1;
}

GAME_ROUTINE(0x800161A0, s32, unregister_sample_directory)(u32 directory)
{
    const LibraryLock lock;
    const auto found = find_directory(directory);
    if (found == directories->end()) return 0;
    directories->erase(found);
    return 1;
}

GAME_ROUTINE(0x800162AC, s32, use_sample)(u16 id, u32 directory)
{
    const LibraryLock lock;
    const auto known = find_directory(directory);
    const u32 address = known == directories->end() ? 0 : find_record<SampleEntry>(directory, longest_list, id);
    if (!address) return 1;
    SampleEntry entry = read<SampleEntry>(address);
    // The address is written again at the first use, from the base noted when the directory was
    // registered.
    if (entry.uses == 0) entry.address = known->base + entry.offset;
    entry.uses = u16(entry.uses + 1);
    store(address, entry);
    // Comes after store, so the record already holds the new count.
    sample_use_noop(id, address);
    return 1;
}

// Groups leave in the opposite order, so of two directories with this sample the later one is released.
GAME_ROUTINE(0x800163A8, s32, release_sample)(u16 id)
{
    const LibraryLock lock;
    for (const SampleDirectory& directory : std::views::reverse(*directories)) {
        const u32 address = find_record<SampleEntry>(directory.entries, longest_list, id);
        if (!address) continue;
        SampleEntry entry = read<SampleEntry>(address);
        // A sample that is listed but not in use stays at 0 instead of wrapping to 65535.
        if (entry.uses) entry.uses = u16(entry.uses - 1);
        store(address, entry);

        bool is_used = false;
        for_each_record<SampleEntry>(directory.entries, [&](const SampleEntry& each, u32) { is_used |= each.uses != 0; });
        // This erases the element that directory refers to. From here on only id and address may
        // be used, and the loop must not go on.
        if (!is_used) unregister_sample_directory(directory.entries);
        sample_release_noop(id, address);
        return 1;
    }
    return 0;
}

GAME_ROUTINE(0x80015228, void, register_group_samples)(u32 ids, u32 samples, u32 directory)
{
    // When there is no room for the directory, none of the group's samples is used.
    if (register_sample_directory(directory, sound_resolve_address(samples)))
        for_each_record<Big<u16>>(ids, [&](u16 id, u32) { use_sample(id, directory); });
}

GAME_ROUTINE(0x800152A8, void, release_group_samples)(u32 ids)
{
    for_each_record<Big<u16>>(ids, [](u16 id, u32) { release_sample(id); });
}

}
