// How cars meet the objects of a course.
#pragma once

#include "game/race/course/objects.h"

namespace game {

// A part of the course, seen from above. It is divided in four, or a leaf with objects.
struct TriggerNode {
    static constexpr u8 divided = 1;

    GAP(0x00, 0x03)
    Small<u8> flags;
    f32 min_x, max_x, min_z, max_z;
    Small<u16> contents[4];  // its quadrants, as a collision cell orders them; or how many objects it has, and the first
};
static_assert(sizeof(TriggerNode) == 28);
inline constexpr Global<Ptr<TriggerNode>> trigger_tree{0x80149770};

// Tells whether a car fires an object. The first three are given the car's index, the object's place in the world and its
// size; the others the object and the car's index.
using TriggerHandler = s32(Ptr<void>, Ptr<void>, Ptr<void>, u32);
inline constexpr Global<Ptr<TriggerHandler>[6]> trigger_handlers{0x80117518};

extern Routine<void(s16 car)> dispatch_object_updates;

}
