// The models and images of a battle. Their names are looked up once, when it starts.
#pragma once

#include "game/battle/battle.h"

namespace game::battle {

// Among the models of what flies.
enum ShotModel : s32 {
    casing_model,
    bullet_model,
    shell_model,
    grenade_model,
    mine_model,
    mine_light_model,
    missile_model = 7,
    rocket_model,
    shock_wave_model,
    shot_model_count,
};

// Among those of what stays with a car, the parts of a flash come first.
constexpr s32 flash_parts = 5, shield_model = 5, smoke_model = 6, effect_model_count = 7;
constexpr s32 smoke_steps = 5;

inline constexpr Global<Ptr<u8>[shot_model_count]> shot_model_names { 0x803942EC };
inline constexpr Global<Ptr<u8>[effect_model_count]> effect_model_names { 0x80394314 };
inline constexpr Global<Ptr<u8>[5]> team_light_names{0x80394330};
inline constexpr Global<Ptr<u8>[smoke_steps]> smoke_image_names { 0x80394344 };

inline constexpr Global<s32[shot_model_count]> shot_models{0x80399B18};
inline constexpr Global<s32[effect_model_count]> effect_models{0x80399B40};
inline constexpr Global<u16[5]> team_lights{0x80399AF8};
inline constexpr Global<u16[smoke_steps]> smoke_images{0x80399B08};

void find_looks();
void find_image(Ptr<u8> name, u16& handle);

// What a translucent car carries is translucent too, but never quite as faint.
u32 as_faint_as(const PlayerRecord& player, u32 colour);

}
