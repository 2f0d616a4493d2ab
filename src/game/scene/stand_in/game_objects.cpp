// Making and ending objects. Their twins rely on the same two lists and the count.

#include "game/scene/game_objects.h"
#include "game/library/memory.h"

#include <algorithm>

namespace game {

constexpr Global<s16> most_game_objects{0x8012E678};

GAME_STAND_IN(0x80090284, Ptr<GameObject>, game_object_create)()
{
    const Ptr<GameObject> object = free_objects;
    if (!object) return nullptr;
    free_objects = object->next;
    game_bzero(object, sizeof(GameObject));
    object->node = Node{};
    game_object_count += 1;
    most_game_objects = std::max<s16>(most_game_objects, game_object_count);
    return object;
}

// Its routine takes away what it shows, be that a node or a quad. A car's own objects belong to no pool.
GAME_STAND_IN(0x8009079C, void, game_object_destroy)(GameObject& object, s32)
{
    Ptr<GameObject>* link = &*address_of(active_objects);
    while (*link && *link != address_of(object)) link = &(*link)->next;
    if (!*link) return;
    *link = object.next;

    if (const auto update = std::exchange(object.update, nullptr)) update(object, 0);
    object_set_node_hidden(object, 0);
    object.node = Node{};
    if (&object < game_object_pool.begin() || &object >= game_object_pool.end()) return;
    object.next = free_objects;
    free_objects = address_of(object);
    game_object_count -= 1;
}

}
