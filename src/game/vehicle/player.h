// What the frames and the rules of a race know of a car, whoever drives it.
#pragma once

#include "game/core/devices/controllers.h"
#include "game/scene/game_objects.h"
#include "game/scene/nodes.h"
#include "game/vehicle/car.h"

namespace game {

enum class RaceState : s8 { Respawns = -1, Races, Retires, OutOfRace };
enum class WreckState : s8 { None, Waits, Respawns };
enum class ResetEvent : s8 { Began = -1, None, Ended };

enum class CameraMode : s8 {
    Bumper,
    Cockpit,
    Chase,
    ChaseNear,
    Reset,
    Orbit,
    Trackside,
    FlyIn,
    WorldFollow,
    TrackTravel,
    Front
};

// How a computer driver follows one of the track's point lists. A segment leads from a point to the next.
struct RouteState {
    f32 along, aside;  // of its segment
    f32 bend;          // how far aside the point after it lies
    f32 segment_length;
    f32 target_speed;
    Vec3 aim;  // a point in the world, then a direction in the car's axes
    f32 change_time;
    Small<s16> point, marker;
    Small<s16> list, preferred_list;
};

// It has the index of its car.
struct PlayerRecord {
    // Copied from the car once a frame.
    s32 tick;
    f32 time;
    Vec3 position, velocity, acceleration;
    Mat3 orientation;
    Mat3 body_orientation;  // which leans
    Vec3 world_mount[4];
    Vec3 own_velocity;  // in the car's axes
    Vec3 mount[4];
    f32 pitch_lean, roll_lean;
    u32 state;
    Small<u8> takes_part;

    Small<ResetEvent> reset_event;  // until a frame has seen it
    Small<u8> race_position;        // 0 leads
    Small<s8> finished;
    f32 finish_time;
    s32 node;                       // of its body; negative for none
    Small<s16> speed;               // in quarters of a foot a second
    Small<s16> route, route_point;  // the nearest; -1 is the main route
    Small<s16> main_point;          // the last one that it reached in its section
    f32 race_distance;
    f32 _104;
    f32 trip_distance;
    f32 wreck_time;
    GameObject objects[21];  // its parts, its shadow and its markers

    Small<s8> collides, settled;
    GAP(0x30A, 0x30C)
    f32 unsettled_time;  // since when it is not settled
    Small<s8> blink_phase, blink_count;
    GAP(0x312, 0x314)
    RouteState following;
    GAP(0x340, 0x344)
    Small<s16> ground_id[4];
    u32 colour, track_colour;  // red, green, blue, alpha
    GAP(0x354, 0x356)
    Small<s16> computer_rank;  // among the computer's cars
    Small<WreckState> wreck_state;
    Small<RaceState> race_state;
    Small<u8> sheltered;  // from the wind
    Small<s8> car;
    Small<s8> view;  // -1 for none
    Small<CameraMode> camera_mode, camera_mode_after_reset;
    Small<u8> hidden;
    u32 alpha;
    f32 bearing;    // of the road ahead, as the car sees it
    Vec3 rotation;  // since the last frame
    f32 extra_part_motion[3];
    Ptr<PlayerInputRecord> input;  // null for computer cars

    // In a battle.
    Small<s8> weapon, ammunition;  // -1 never runs out
    Small<s16> health;
    Small<s16> damage;  // of the last hit, until it has been felt
    GAP(0x38A, 0x38C)
    u32 battle_flags;
    f32 translucent_time;
    f32 shield_time, shield_scale, shield_angle;
    Small<s8> flash_frames;
    Small<u8> translucent_alpha;
    Small<s8> fade_state;
    Small<s8> score;
    s32 charge_state;
    f32 fade_time;
    f32 cooldown;
    f32 aim_pitch, aim_yaw;
};
static_assert(sizeof(PlayerRecord) == 0x3B8);

constexpr u32 battle_translucent = 0x1, battle_shielded = 0x2, battle_shield_grows = 0x8;  // among its battle flags
constexpr s32 full_health = 800;

inline constexpr Global<PlayerRecord[most_cars]> players{0x80152818};
inline constexpr Global<s8[4]> car_teams{0x8012E67C};  // in a battle

}
