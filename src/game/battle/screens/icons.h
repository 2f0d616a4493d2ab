// Small models that stand before the cameras, at fixed places of the screen. In a battle they show a player's weapon, power and
// team.
#pragma once

#include "game/battle/battle.h"
#include "game/hud/layout.h"
#include "game/scene/views.h"

namespace game::battle {

// By the number of views, from 1.
inline constexpr Global<ScreenPoint[4][4]> weapon_icon_places{0x803941D0}, power_icon_places{0x80394210};

enum class Power : s16 { None, Translucency, Shield };
inline constexpr Global<Ptr<u8>[3]> power_icon_names{0x80393B68};
inline constexpr Global<Ptr<u8>[4]> team_emblem_names{0x803942A8};

inline constexpr Global<u32[4]> view_bits{0x80393B74};
inline constexpr Global<u32> weapon_icon_colour{0x803942A4};
inline constexpr Global<f32> power_icon_scale{0x80394F08}, weapon_icon_scale{0x80394F0C}, wave_icon_scale{0x80394F10};
inline constexpr Global<f32> large_emblem_scale{0x80394F34}, emblem_tilt{0x80394F38}, small_emblem_scale{0x80394F3C};

constexpr f32 icon_depth = 2, wave_icon_depth = 5.75f;

Node create_icon(s32 view, s16 model, NodeTransform& transform, u32 flags);
void place_icon(s32 view, NodeTransform& transform, const ScreenPoint& point, f32 scale, f32 depth = icon_depth);

void forget_battle_icons(s32 view);  // for a new scene
void update_battle_icons();
void free_battle_icons(s32 view);

}
