#include "game/scene/game_objects.h"

#include "game/scene/upwards.h"

namespace game {

extern Routine<void(GameObject& object, Node node)> object_set_node_index;

GAME_ROUTINE(0x800B2BDC, void, reset_game_object_pool)()
{
    active_objects = nullptr;
    free_objects = nullptr;
    for (s32 i = game_object_pool.size(); i-- > 0;) {
        GameObject& object = game_object_pool[i];
        object.node = Node{};
        object.next = free_objects;
        free_objects = address_of(object);
    }
    game_object_count = 0;
}

GAME_ROUTINE(0x800B0868, void, game_objects_update)()
{
    for (Ptr<GameObject> next = active_objects; next;) {
        GameObject& object = *std::exchange(next, next->next);  // it may remove itself
        if (object.update) object.update(object, 1);
    }
    skid_marks_update();
}

GAME_ROUTINE(0x800B0618, void, game_objects_clear)()
{
    while (const Ptr<GameObject> first = active_objects) game_object_destroy(*first, 1);
    skid_marks_clear();
}

static s32 show(const GameObject& object, u32 views, s32 shown)
{
    if (shown) node_clear_flags(object.node, ClearFlags::Node, views);
    else node_set_flags(object.node, SetFlags::Node, views);
    return shown;
}

GAME_ROUTINE(0x8008B26C, s32, object_set_node_hidden, a3, s0)(const GameObject& object, s32 shown)
{
    return show(object, all_views, shown);
}

GAME_ROUTINE(0x8008D8D8, s32, node_update_flags_by_state, a3, t0, s0)(s32 view, const GameObject& object, s32 shown)
{
    return view < 0 ? object_set_node_hidden(object, shown) : show(object, 1u << view, shown);
}

GAME_ROUTINE(0x800A78B0, void, object_set_node_index)(GameObject& object, Node node) { object.node = node; }

}
