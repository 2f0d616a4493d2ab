// Each car of a race has objects that move its parts, its shadow and its markers with every frame.
#pragma once

#include "game/vehicle/player.h"

namespace game {

// Their places among a player's objects.
enum CarObject {
    LightsObject,
    SparkObjects,
    WheelObjects = 6,
    ShadowObject = 10,
    MarkerObjects,  // one for each other view
    BodyObject = 14,
    WingObjects = 16,
    CarriedObjects = 18,
    WeaponObject = 20,
};

inline GameObject& give_object(s32 car, s32 place, Ptr<UpdateObject> routine)
{
    GameObject& object = players[car].objects[place];
    object.update = routine;
    object.car = car;
    return object;
}

// Which trails each draws.
inline constexpr Global<u32[most_cars]> car_effect_flags{0x801392D8};
constexpr u32 wreck_smokes = 0x20, left_wing_trails = 0x4000, right_wing_trails = 0x8000;

// Dust and smoke are thinner while pictures take too long.
inline constexpr Global<u8> gfx_time_under_limit{0x80143F14};

extern Routine<void()> install_race_callbacks;  // builds all cars that race
extern Routine<void(s16 car)> dispatch_car_updates;
extern Routine<void(s16 car)> retire_car_objects;

}
