// The plates of the series' menu, and the trophy of one that is over.
#pragma once

#include "game/frontend/menu_scene.h"
#include "game/frontend/series/state.h"
#include "game/menus/moving_list.h"

namespace game::frontend::series {

// Continues the numbers of the rows, so that one index into items serves for the rows, the two
// plates beside them and the fixtures.
enum Item : s32 { RacePlate = row_count, KindPlate, FirstFixture };

// Lies at a fixed address, so the order and size of the fields must stay. speed_out is for the
// chosen row and speed_back for the others.
struct Motion {
    f32 threshold, out, speed_out, speed_back, spin, cursor_size;
};

// spin is a factor on the speed of turning, so 0 would hold the cup still.
struct TrophyLook {
    f32 gleam_scale, spin;
};

inline constexpr Global<Text[9]> model_names{0x803B309C};
inline constexpr Global<MenuRow[s32(FirstFixture) + fixture_count]> items{0x803B30C0};
inline constexpr Global<SceneState> state{0x803B33C0};
inline constexpr Global<ListLayout> layout{0x803B33C8};
inline constexpr Global<u32> colour{0x803B3458}, row_colour{0x803B345C};
inline constexpr Global<Motion> motion{0x803B957C};
inline constexpr Global<FixturePlaces> fixture_places{0x803B9594};

constexpr FixtureImages fixture_images{Text{0x803B87A8}, Text{0x803B87B8}, Text{0x803B87C0}, Text{0x803B87C4}};
constexpr PlateImages row_images{Text{0x803B87C8}, Text{0x803B87D8}};
inline const MenuScene scene{items, state, {model_names, 0b111, colour}, fixture_images, FirstFixture};

// For the first three places. A second model lies on each, and gleams.
inline constexpr Global<Text[3]> trophy_names{0x803B3430}, gleam_names{0x803B343C};
// The cup is at 0 and its gleam at 1. They are freed in the opposite order.
inline constexpr Global<s32[2]> trophy_nodes{0x803B3448};  // -1 for none
inline constexpr Global<u32> gleam_colour{0x803B3450};
inline constexpr Global<TrophyLook> trophy_look{0x803B95B4};
constexpr Text gleam_image{0x803B8750};

extern Routine<void()> build_series_scene, animate_series_scene;

void create_trophy(u32 place);
void turn_trophy();
void remove_trophy();

}
