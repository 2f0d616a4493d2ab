// What moves or acts in the scene. Each object has a routine that runs once a frame.
#pragma once

#include "game/scene/nodes.h"

namespace game {

struct GameObject;
using UpdateObject = void(GameObject& object, s16 goes_on);  // 0 when the object ends

struct GameObject {
    Ptr<GameObject> next;
    Small<s16> detail;  // tells apart the objects that share a routine: a view, a wheel, a step
    Small<Node> node;   // or the number of its quad
    Small<s16> car;
    GAP(0x0A, 0x0C)
    u32 data;  // the routine's own
    f32 time;
    Ptr<UpdateObject> update;
};
static_assert(sizeof(GameObject) == 24);

inline constexpr Global<GameObject[100]> game_object_pool{0x80138880};
inline constexpr Global<Ptr<GameObject>> active_objects{0x801391F0}, free_objects{0x801392C8};
inline constexpr Global<s16> game_object_count{0x8012E66C};

extern Routine<void()> reset_game_object_pool;
extern Routine<Ptr<GameObject>()> game_object_create;  // null when none is free; it is not active yet
extern Routine<void(GameObject& object, s32)> game_object_destroy;
extern Routine<void()> game_objects_update, game_objects_clear;

inline void activate(GameObject& object) { object.next = std::exchange(*address_of(active_objects), address_of(object)); }

// These show and hide an object's node, and return whether it is shown. A negative view stands for all.
extern Routine<s32(const GameObject& object, s32 shown)> object_set_node_hidden;
extern Routine<s32(s32 view, const GameObject& object, s32 shown)> node_update_flags_by_state;

}
