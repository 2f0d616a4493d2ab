// Puts cars on the track: at the start, and when they have left it.
#pragma once

#include "game/vehicle/car.h"

namespace game {

enum class Placement : s16 { Start = 0, Respawn = 2 };

inline constexpr Global<s16> demo_start_point{0x80154348};  // on the main route

extern Routine<void(Placement placement, s16 car)> car_track_step;                  // sets it going, and the simulation with it
extern Routine<void(Placement placement, CarRecord& car, s32)> place_car_on_route;  // only chooses the place

// With the next tick. Where wrecks are final, a fatal mishap ends the car's race instead.
extern Routine<void(s32 car, s32 fatal)> respawn_car;

// The axes of a car that stands at a point and faces the next one: of the main route (-1), a branch or a point list.
extern Routine<void(s32 is_branch, s32 point, s32 route, Mat3& frame)> route_point_frame;
extern Routine<void(const Mat3& frame, f32& angle)> mat3_heading_angle;

// Tells a battle or a trick race what one player did to another.
extern Routine<void(s8 player, s8 other, s8 points)> post_mode_player_event;

// Lets its driver go on from the nearest point of its list, in the section where it is.
extern Routine<void(CarRecord& car, s16 route, s16 point)> find_player_list_point;

extern Routine<void(CarRecord& car)> collide_car_with_world;  // builds it anew at the chosen place

}
