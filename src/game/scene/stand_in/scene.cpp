// The end of a scene. Its twin relies on the same counts, and waits for the same graphics tasks.

#include "game/core/data/heap.h"
#include "game/core/data/model_file.h"
#include "game/core/data/resources.h"
#include "game/core/devices/scheduler.h"
#include "game/scene/flat.h"
#include "game/scene/nodes.h"
#include "game/scene/particles.h"
#include "game/scene/quads.h"
#include "game/scene/upwards.h"
#include "game/scene/viewports.h"

namespace game {

// Empties the scene and gives back its memory. scene_reset sets the counts to zero and drops the
// root of the tree. unload_scene first yields until no graphics task is in flight, then resets,
// unloads the resources that aren't kept, and after that counts the banks anew and compacts the
// heap.
GAME_STAND_IN(0x800A5B3C, void, scene_reset)()
{
    node_count = box_vertex_count = transform_count = flat_element_count = sprite_quad_count = 0;
    first_root = Node();
    pool_init(particles);
    reset_projection();
    scene_scale = 1;
    reset_scene_table_cursor();
}

static s32 count_banks()
{
    // A bank without data between others still counts: with data in 0, 1 and 4 the count is 5.
    s32 count = s32(resource_table.size());
    while (count > 0 && !resource_table[count - 1].data) --count;
    return count;
}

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
