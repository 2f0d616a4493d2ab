// The plates of each player's menu, which only his own view shows.
#pragma once

#include "game/frontend/menu_scene.h"
#include "game/frontend/profiles/state.h"
#include "game/menus/view_column.h"

namespace game::frontend::profiles {

enum Item : s32 { ControlsPlate = row_count, PortPlate, Title, Cursor, FirstButton, FirstWord, SecondButton, SecondWord };
constexpr s32 item_count = 22;

// The models of these rows stand elsewhere than the others.
constexpr s32 port_model = 7, message_model = 9;

struct Motion {
    f32 spin, threshold, cursor_size, speed, out;
};

// A player's part of the screen, in pixels.
struct Area {
    GAP(0x00, 0x04)
    s32 top, width, height, middle;
    GAP(0x14, 0x18)
};

inline constexpr Global<Text[12]> model_names{0x803B46DC};
inline constexpr Global<MenuRow[4][item_count]> items{0x803B470C};
inline constexpr Global<ViewColumn> layout{0x803B5D0C};
inline constexpr Global<ElementDescriptor> panel{0x803B5D2C};
inline constexpr Global<Area[4][4]> areas{0x803B5D50};  // by the number of players, from 1
inline constexpr Global<u32> colour{0x803B5EE8};
inline constexpr Global<Motion> motion{0x803B9470};
inline constexpr Global<ViewHints> hints{0x803B94BC};
inline constexpr Global<f32> scale_of_two{0x803B94E4}, scale_of_four{0x803B94E8};

constexpr FixtureImages fixture_images{Text{0x803B89D4}, Text{0x803B89E4}, Text{0x803B89EC}, Text{0x803B89F0}};
constexpr PlateImages row_images{Text{0x803B89F4}, Text{0x803B8A04}}, controls_images{Text{0x803B8A0C}, Text{0x803B8A1C}};

void build_scene();
extern Routine<void(s32 player)> profile_screen_draw_player;
void remove_scene();
void hide_box(s32 player);

}
