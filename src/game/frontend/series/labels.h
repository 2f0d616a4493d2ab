// The words of the series' menu, and the panel below it that tells how the series stands.
#pragma once

#include "game/frontend/series/scene.h"
#include "game/menus/words.h"

namespace game::frontend::series {

inline constexpr Global<ElementDescriptor> panel{0x803B33E4};
inline constexpr Global<SlideBounds> label_bounds{0x803B9814};

constexpr Text race_format{0x803B875C}, length_format{0x803B8774};
constexpr Text trophy_format{0x803B8764}, new_series_format{0x803B876C}, running_format{0x803B877C}, over_format{0x803B8784};
constexpr Text place_format{0x803B878C}, score_format{0x803B8790};
constexpr Text races_run_format{0x803B8794}, races_left_format{0x803B8798}, points_format{0x803B87A0};
constexpr Text behind_place{0x803B879C}, behind_final_place{0x803B87A4};

// Most lines are pieced together around a number.
constexpr s32 running_text = 67, one_race_text = 70, races_text = 71, before_races_left = 72, behind_races_left = 73;
constexpr s32 before_races_run = 74, behind_races_run = 75, over_text = 76, before_place = 77, before_final_place = 78;
constexpr s32 before_points = 80, no_places_text = 81, race_text = 82, question_text = 96, place_text = 129;
constexpr s32 row_texts = 43;

extern Routine<void()> measure_series_panel;
extern Routine<UpdateElement> draw_series_screen_panel;

}
