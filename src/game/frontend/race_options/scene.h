// The plates of the race options: one for each option's name, and one for its value.
#pragma once

#include "game/frontend/menu_scene.h"
#include "game/frontend/race_options/options.h"
#include "game/menus/moving_list.h"

namespace game::frontend::race_options {

constexpr s32 first_value = option_count, first_fixture = 2 * option_count;

struct Motion {
    f32 spin, cursor_size, threshold, out, speed_out, speed_back;
};

inline constexpr Global<Text[9]> model_names{0x803B6AF0};
inline constexpr Global<MenuRow[first_fixture + fixture_count]> items{0x803B6B14};
inline constexpr Global<SceneState> state{0x803B7714};
inline constexpr Global<ListLayout> layout{0x803B771C};
inline constexpr Global<u32> colour{0x803B8394}, row_colour{0x803B8398};
inline constexpr Global<Motion> motion{0x803B92E4};
inline constexpr Global<FixturePlaces> fixture_places{0x803B930C};

constexpr FixtureImages fixture_images{Text{0x803B9264}, Text{0x803B9274}, Text{0x803B927C}, Text{0x803B9280}};
constexpr PlateImages row_images{Text{0x803B9284}, Text{0x803B9294}}, value_images{Text{0x803B929C}, Text{0x803B92AC}};
inline const MenuScene scene{items, state, {model_names, 0b111, colour}, fixture_images, first_fixture};

extern Routine<void()> build_race_options_objects, update_race_options_scene;

// The tracks also stand on a ring, which turns with the choice. Nothing of it is drawn.
void build_ring();
void turn_ring(s32 step);

}
