// The main menu, whose first row also chooses how many play.
#pragma once

#include "game/frontend/menu_scene.h"
#include "game/frontend/screens.h"
#include "game/menus/words.h"
#include "game/text/elements.h"

namespace game::frontend::main_menu {

enum Item : s32 {
    Race,
    Records,
    Settings,
    Sound,
    ScreenPosition,
    Extras = 6,
    Texts,
    Silence = 9,
    CountPlate,
    FirstFixture,
    CountMarker = s32(FirstFixture) + fixture_count,
    item_count,
};
constexpr s32 row_count = 10;

struct Motion {
    f32 speed, threshold, count_plate_nearness, out, spin, cursor_size, music_fade;
};

inline constexpr Global<ElementDescriptor> panel{0x803B65B8};
inline constexpr Global<s8[row_count]> offered{0x803B65E4};
inline constexpr Global<Text[8]> model_names{0x803B65F0};
inline constexpr Global<MenuItem[item_count]> items{0x803B6610};
inline constexpr Global<SceneState> state{0x803B6A48};
inline constexpr Global<ColumnLayout> layout{0x803B6A50};
inline constexpr Global<s32> selected{0x803B6A68};
inline constexpr Global<u32> colour{0x803B6A74};
inline constexpr Global<Motion> motion{0x803B93C4};
inline constexpr Global<FixturePlaces> fixture_places{0x803B93E0};
inline constexpr Global<f32> passing_music_fade{0x803B9400};
inline constexpr Global<TurnBounds> label_bounds{0x803B99C0};

constexpr Text plain_number_format{0x803B8CD8}, number_format{0x803B8CDC};
constexpr PlateImages row_images{Text{0x803B8D00}, Text{0x803B8D10}}, count_images{Text{0x803B8D18}, Text{0x803B8D28}},
    marker_images{Text{0x803B8D30}, Text{0x803B8D38}};
constexpr FixtureImages fixture_images{Text{0x803B8CE0}, Text{0x803B8CF8}, Text{0x803B8CF0}, Text{0x803B8CF4}};
constexpr FixtureOrder fixture_order{TitlePlate, FirstButtonItem, FirstWordItem, SecondButtonItem, SecondWordItem, CursorItem};
inline const MenuScene scene{items, state, {model_names, 0b11, colour}, fixture_images, FirstFixture, fixture_order};

constexpr s32 title_text = 39, row_texts = 20;

extern Routine<UpdateElement> draw_menu_panel;

}
