// The screen on which the players choose what kind of race they drive.
#pragma once

#include "game/frontend/menu_scene.h"
#include "game/frontend/screens.h"
#include "game/menus/words.h"
#include "game/text/elements.h"

namespace game::frontend::modes {

constexpr s32 mode_count = 7;

struct Motion {
    f32 threshold, speed, out, spin;
};

// The same as those of other screens, in another order.
struct LabelBounds {
    f32 gone_lower, gone_upper, faint_lower, faint_upper, pulsing;

    TurnBounds by_slide() const { return {faint_upper, faint_lower, gone_upper, gone_lower, pulsing}; }
};

inline constexpr Global<Text[8]> model_names{0x803B42D4};
inline constexpr Global<MenuRow[mode_count + fixture_count]> items{0x803B42F4};
inline constexpr Global<SceneState> state{0x803B4634};
inline constexpr Global<ColumnLayout> layout{0x803B463C};
inline constexpr Global<ElementDescriptor> panel{0x803B4654};
inline constexpr Global<s8[4 * mode_count]> offered{0x803B4680};  // to one to four players
inline constexpr Global<s32> selected{0x803B469C};
inline constexpr Global<u32> colour{0x803B46A4};
inline constexpr Global<Motion> motion{0x803B951C};
inline constexpr Global<HintRow> hints{0x803B952C};
inline constexpr Global<LabelBounds> label_bounds{0x803B9820};

constexpr PlateImages row_images{Text{0x803B8884}, Text{0x803B8894}};
constexpr FixtureImages fixture_images{Text{0x803B8874}, Text{0x803B8864}, Text{0x803B886C}, Text{0x803B8870}};
constexpr FixtureOrder fixture_order{CursorItem, FirstButtonItem, FirstWordItem, SecondButtonItem, SecondWordItem, TitlePlate};
inline const MenuScene scene{items, state, {model_names, 0b11, colour}, fixture_images, mode_count, fixture_order};

constexpr s32 title_text = 40, row_texts = 22;

extern Routine<UpdateElement> draw_mode_list_panel;

}
