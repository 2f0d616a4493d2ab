// What a battle shows flat: health, ammunition and scores.
#pragma once

#include "game/battle/battle.h"
#include "game/hud/layout.h"
#include "game/text/elements.h"
#include "game/text/panels.h"
#include "game/text/text.h"

namespace game::battle {

inline constexpr Global<ViewPlaces> health_bar_places{0x80394150};  // the middle

// The bar is tinted from the first to the second. Only their alphas stay as the cartridge has them.
inline constexpr Global<Rgba[most_fighters][2]> health_colours{0x80394280};

// Shares of full health. Above each the bar is green, turns yellow, is yellow, and turns red.
struct HealthSteps {
    f32 green, yellowing, yellow, reddening;
};
inline constexpr Global<HealthSteps> health_steps{0x80394F54};

constexpr s32 health_bar_margin = 8;  // at either end of its image
constexpr Text ammunition_format{0x80394AB0}, score_format{0x80394AF0};

// Its detail has the player in the upper four bits, and 0 for the frame in the lower.
extern Routine<UpdateElement> draw_health_bar;
extern Routine<UpdateElement> draw_ammo_counts, draw_mode6_scores;

}
