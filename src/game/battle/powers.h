// What protects a car for a while: a shield, and translucency. Pickups start both.
#pragma once

#include "game/battle/battle.h"

namespace game::battle {

constexpr u32 battle_shield_is_full = 0x4, battle_shield_shrinks = 0x10;  // among a player's battle flags

// A player's fade state.
enum : s8 { fade_none, fade_out, fade_in, fade_done };

struct ShieldRules {
    f32 spin;                    // in each frame of the console
    f32 growth, growth_seconds;  // of a step
    f32 least_scale, loss, loss_seconds, first_loss_seconds;
};
inline constexpr Global<ShieldRules> shield_rules{0x80394E9C};
inline constexpr Global<f32[car_types]> shield_sizes{0x80394358};
inline constexpr Global<u32> shield_colour{0x8039438C};

inline constexpr Global<f32> fade_in_seconds{0x80394E98};
inline constexpr Global<u8[8]> translucent_alphas{0x803942B8};  // by the frames that a shot still flashes

// Once a frame. It counts the time of translucency too.
extern Routine<void(u32& flags, PlayerRecord& player, const CarRecord& car, s32 index)> update_player_shield;
void switch_shield_off(PlayerRecord& player);
void forget_shields();  // for a new scene

void fade(PlayerRecord& player);  // by a frame's step

}
