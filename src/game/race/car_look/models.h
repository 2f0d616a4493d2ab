// The nodes that a car is drawn from, in a race and in the front end.
#pragma once

#include "game/race/car_look/handles.h"

namespace game {

// The number of a node in a whole word.
struct NodeWord {
    s32 number;

    operator Node() const { return {s16(number)}; }
    void operator=(Node node) { number = node.number; }
};

constexpr s32 spark_places = 5;  // at each wheel, and behind the car

struct CarModelRecord {
    NodeWord body;             // all but the moving parts are its children
    NodeWord moving_parts[3];  // of the one type that has them
    NodeWord bonnet;           // what the driver sees of the car
    NodeWord skin;             // the sheen on its paint, or a decal
    NodeWord weapon;
    NodeWord wheels[4];
    NodeWord sparks[spark_places];
};
static_assert(sizeof(CarModelRecord) == 64);
inline constexpr Global<CarModelRecord[car_places]> car_models{0x80139320};

struct Sheen {
    u32 fade, colour;
};
inline constexpr Global<Sheen[track_count]> track_sheens{0x8011ADC0};
inline constexpr Global<Ptr<u32>[track_count]> track_lights { 0x8011AF90 };  // the colour that cars have there

constexpr s32 all_slots = -1;
constexpr s32 shared_transform = -1;

// Without a `fresh` transform the node has its parent's, or that with this number among those of a car in the front end.
extern Routine<Node(s16 model, s16 views, Node parent, u32 flags, s16 car, s16 transform, s32 fresh)> node_alloc_with_transform;

extern Routine<void(s16 car, s16 views, s32 in_race)> setup_car_model;

// A kind is the car's type, or the wreck. To `apply` it changes the car's state too.
constexpr u8 wreck_kind = car_types;
extern Routine<void(s16 car, u8 kind, s32 apply)> set_car_body_kind;

}
