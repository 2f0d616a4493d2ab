// Stands in for the end of a scene, which the player's cartridge brings.

#include "game/boot/scheduler.h"
#include "game/core/heap.h"
#include "game/core/nodes.h"
#include "game/core/resources.h"
#include "game/hud/hud.h"
#include "game/hud/text.h"

namespace game {

// Counts up to the last bank with data, gaps included: data in banks 0 and 2 gives 3.
static s32 count_banks()
{
    s32 count = s32(resource_table.size());
    while (count > 0 && !resource_table[count - 1].data) --count;
    return count;
}

// Waits for graphics tasks first, since they may still read what is unloaded here. The heap is
// compacted once the resources are gone.
GAME_STAND_IN(0x800A5BB8, void, unload_scene)()
{
    while (gfx_tasks_in_flight) yield_hook();
    scene_reset();
    for (Resource resource{0}; u32(resource.number) < resource_table.size(); ++resource.number)
        if (resource->data && !resource->kept) resource_unload(resource);
    resource_bank_count = count_banks();
    init_text_bank();
    compact_heap(nullptr);
    init_hud_element_pool();
}

}
