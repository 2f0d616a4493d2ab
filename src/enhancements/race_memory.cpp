/*
 * Collects address ranges, each with its end exclusive, from the main data, the arena's overlay,
 * the heap blocks of the running race and the game's list of live ranges. The results hold for the
 * selected track and mode, so they have to be asked for while that race is loaded.
 */
#include "enhancements/race_memory.h"

#include "game/battle/spawners.h"
#include "game/core/data/overlays.h"
#include "game/core/data/resources.h"
#include "game/core/race_rules.h"
#include "game/race/course/objects.h"

namespace dravik {

using namespace game;

constexpr MemoryRange main_data{0x8010FD80, 0x8017A640};
constexpr u8 track_files[] = {file::track_models, file::track_world, file::track_collision};

static std::vector<Ptr<void>> race_blocks()
{
    std::vector<Ptr<void>> blocks = object_buffers();
    const auto add_file = [&](u8 first) {
        // The track number is added to the first file of a kind. A file that is not found adds no
        // block.
        if (const Resource resource = resource_find(first + selected_track, Storage::Fixed)) blocks.push_back(resource->data);
    };
    for (const u8 first : track_files) add_file(first);
    add_file(track_variant ? file::backward_sections : file::track_sections);
    if (race_mode == RaceMode::Battle) blocks.push_back(battle::pickup_spawn_entries());
    return blocks;
}

std::vector<MemoryRange> race_memory()
{
    std::vector<MemoryRange> ranges{main_data};
    if (races_in_arena()) ranges.push_back({mode_overlay_data.address, mode_overlay_end.address});
    for (const Ptr<void> block : race_blocks())
        if (const u32 size = block ? heap_block_size(block) : 0) ranges.push_back({block.address, block.address + size});
    return ranges;
}

std::vector<MemoryRange> live_memory()
{
    std::vector<MemoryRange> ranges;
    for (const LiveRange* range = LiveRange::first; range; range = range->next)
        ranges.push_back({range->address, range->address + range->size});
    return ranges;
}

}
