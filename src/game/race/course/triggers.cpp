#include "game/race/course/triggers.h"

#include "game/core/race_rules.h"
#include "game/race/small_memory.h"
#include "game/vehicle/player.h"
#include "game/vehicle/upwards.h"

#include <cmath>

namespace game {

constexpr Global<f32> slowing_by_distance{0x80123E74};
constexpr s32 handlers_by_place = 3;

static bool fire(SceneObject& object, Ptr<s16> car, bool by_place)
{
    const ObjectType& type = object.type();
    if (u32(type.handler) >= trigger_handlers.size()) return false;
    const Ptr<TriggerHandler> handler = trigger_handlers[type.handler];
    if (!(by_place ? handler(car, address_of(object.world_position), address_of(object.size), 0)
                   : handler(address_of(object), car, nullptr, 0)))
        return false;
    object.state |= SceneObject::fired;
    object.fired_by = *car;
    if (type.routine) type.routine(object);
    return true;
}

static void fire_planted_objects(Ptr<s16> car)
{
    for (Ptr<PlantedEntry> entry = planted_objects->active.as<PlantedEntry>(), next; entry; entry = next) {
        next = entry->next;
        if (fire(*entry->object, car, true)) pool_release_entry(planted_objects, entry);
    }
}

static Ptr<TriggerNode> leaf_at(const Vec3& place)
{
    constexpr s32 deepest = 32, lowest_quadrant = 2;
    Ptr<TriggerNode> node = trigger_tree;
    for (s32 depth = 0; node && depth < deepest; ++depth) {
        if (!(place.x >= node->min_x && place.x < node->max_x && place.z >= node->min_z && place.z < node->max_z)) break;
        if (!(node->flags & TriggerNode::divided)) return node;
        const TriggerNode& lowest = trigger_tree[node->contents[lowest_quadrant]];
        node = address_of(trigger_tree[node->contents[(place.x < lowest.max_x ? 0 : 1) + (place.z < lowest.max_z ? 2 : 0)]]);
    }
    return nullptr;
}

GAME_ROUTINE(0x800BEAA0, void, dispatch_object_updates)(s16 index)
{
    if (!course_has_objects()) return;
    constexpr u8 ready = SceneObject::armed | SceneObject::touchable;
    const Local<s16> car;
    *car = index;
    if (race_mode == RaceMode::Battle) fire_planted_objects(car);

    const Ptr<TriggerNode> leaf = leaf_at(players[index].position);
    for (s32 i = 0; leaf && i < leaf->contents[0]; ++i) {
        const Ptr<SceneObject> object = trigger_objects[leaf->contents[1] + i];
        if (object && (object->state & ready) == ready) fire(*object, car, object->type().handler < handlers_by_place);
    }
}

// As the game does: the last of the moving objects is not seen.
GAME_ROUTINE(0x800BEE2C, void, scan_objects_ahead)(const CarRecord& car, f32& factor)
{
    constexpr f32 half_width = 14, near = 125, far = 225, slowest = 0.75f;
    for (s32 number = 0; number < object_frame_count - 1; ++number) {
        const Vec3 place = into_axes(object_frames[number].position - car.shown_position, car.shown_orientation);
        if (place.z >= 0 && place.z <= far && std::abs(place.x) <= half_width)
            factor = std::min(factor, place.z < near ? slowest : 1 - slowing_by_distance * (far - place.z));
    }
}

}
