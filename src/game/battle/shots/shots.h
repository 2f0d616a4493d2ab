// What has been fired: how it flies, and what it does where it arrives.
#pragma once

#include "game/battle/looks.h"
#include "game/battle/shots/trails.h"

#include <optional>

namespace game::battle {

struct ShotVisual;

struct ModeShot {
    static constexpr u8 warded_off = 0x01;  // by a ram
    static constexpr u8 has_bounced = 0x02;
    static constexpr u8 spent = 0x04;  // it only lingers; at high frame rates it would otherwise hit again
    static constexpr u8 first_frame = 0x10, first_frames = 0x70;
    static constexpr u8 has_hit = 0x80;

    Ptr<ModeShot> next;
    Small<s8> owner;
    Small<u8> cars_hit;  // by a shock wave, a bit for each
    Small<s8> kind;
    Small<u8> flags;
    f32 life;
    f32 age;  // 0 while a mine is held
    f32 radius;
    Vec3 velocity;
    Vec3 position, previous_position;
    Mat3 orientation;
    Ptr<TrailEmitter> trail;
    Ptr<ShotVisual> visual, light;  // only a mine has a light; either may be missing

    f32& speed() { return velocity.z; }  // a missile has only this
};
static_assert(sizeof(ModeShot) == 104);
inline constexpr Global<Pool> shots{0x8039A520};

struct ShotKind {
    f32 life, radius;
    f32 speed;  // of what flies straight
    s32 damage;
    f32 impact_size;                 // half that of its flash
    std::optional<TrailKind> trail;  // what has one explodes
    ShotModel model;
};

// By weapon. A grenade's life is on the cartridge, and a mine's begins when it is thrown.
// clang-format off
constexpr ShotKind shot_kinds[weapon::count] = {
    {4,  0.5f,  1000, 400, 10, {},                 shell_model},
    {4,  0.25f, 2000, 114, 3,  {},                 bullet_model},
    {0,  15,    0,    800, 0,  TrailKind::Grenade, grenade_model},
    {5,  0,     0,    0,   0,  {},                 mine_model},
    {15, 2,     0,    960, 0,  TrailKind::Missile, missile_model},
    {},
    {10, 1,     0,    520, 0,  TrailKind::Rocket,  rocket_model},
    {1,  2,     0,    0,   0,  {},                 shock_wave_model},
    {4,  0.5f,  2000, 80,  3,  {},                 bullet_model},
};
// clang-format on

constexpr f32 sight_range = 2000;  // of who aims, and of a missile
constexpr f32 heavy_fall = 2.5f;   // times gravity
constexpr f32 long_cooldown = 1;

// In radians for each frame of the console.
struct MissileTurns {
    f32 right, left, up, down;
};
inline constexpr Global<MissileTurns> missile_turns{0x80394DE4};

struct FlightRules {
    f32 mine_speed_share;  // which it keeps in each frame of the console
    f32 rocket_lingers, shot_lingers;
    f32 mine_bounce, grenade_bounce;
    f32 share_past_ram;
    GAP(0x18, 0x1C)
    f32 wave_step_age, wave_step_seconds;  // at that age a shock wave grows, and is younger by these
};
inline constexpr Global<FlightRules> flight_rules{0x80394E44};
inline constexpr Global<f32> held_mine_pitch{0x80394E1C};
inline constexpr Global<u8[12]> planted_mine_name{0x80394CFC};

void reset_shots();
extern Routine<void()> update_mode6_shots;

}
