// The words of the screen, and the boxes behind those that stand on no plate.
#pragma once

#include "game/frontend/car_setup/state.h"
#include "game/text/text_bank.h"

namespace game::frontend::car_setup {

inline constexpr Global<Vec3> ready_box_place{0x803B3030}, ready_label_place{0x803B3048};

constexpr s32 no_ghost_text = 224, ghosts_withheld_text = 225;
constexpr s32 option_names = 2, short_option_names = 3, no_ghost_texts = 15;

// The values of an option; 0 where they have no words.
constexpr s32 value_texts[]{0, transmission_names, 5, engine_names, tyre_names, chassis_names, 9, 0, 0, 0, 12, 10, 11};

// Boxes are measured by other texts than those that stand in them.
constexpr Text ready_label{0x803B8618}, ready_measure{0x803B857C};
constexpr Text time_measures[]{Text{0x803B8590}, Text{0x803B85A0}};
constexpr Text ghost_title_format{0x803B85F8}, time_format{0x803B8604}, decal_format{0x803B862C};

void fit_ready_box(s32 player);
void fit_ghost_boxes();
extern Routine<UpdateElement> draw_player_setup_labels;

}
