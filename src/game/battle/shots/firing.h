// How a weapon is aimed, fired and dropped.
#pragma once

#include "game/battle/battle.h"

namespace game::battle {

constexpr s8 frames_of_flash = 6;

// A player's charge state. A mine is made as soon as it can be, and waits on the car until it is thrown.
enum : s32 { mine_none, mine_made, mine_held };

// In a car's axes: where each type carries each weapon, and from there to where its shots begin.
inline constexpr Global<Vec3[weapon::pistol][car_types]> weapon_places{0x803943A4};
inline constexpr Global<Vec3[weapon::count]> muzzles{0x80394B08};

inline constexpr Global<s32[weapon::count]> shot_sounds{0x803942C0};

// In radians for each frame of the console.
struct AimSteps {
    f32 left, right, pitch;
};
inline constexpr Global<AimSteps> aim_steps{0x80394E8C};

// A machine gun's shots stray by chance, up to the range less the shift.
struct Spread {
    f32 range, shift;
};
inline constexpr Global<Spread> yaw_spread{0x80394EE8}, pitch_spread{0x80394EF0};

inline constexpr Global<f32> usual_cooldown{0x80394EB8}, machine_gun_cooldown{0x80394EE4}, grenade_seconds{0x80394EE0};

void update_weapon(PlayerRecord& player);  // once a frame
void drop_weapon(s32 car);                 // for the pistol

Vec3 muzzle_of(const PlayerRecord& player, s32 kind);  // in its car's axes
bool presses_fire(const PlayerRecord& player);
void sound_shot(s32 kind, s32 car);

}
