// The plates of the records' two columns.
#pragma once

#include "game/frontend/profiles/scene.h"
#include "game/frontend/records/state.h"
#include "game/menus/moving_list.h"

namespace game::frontend::records {

// Behind the rows of the source.
enum Item : s32 { FirstPageRow = source_rows, ErasePlate = 13, PortPlate, FirstPageValue, FirstFixture = 17 };

// The models of these rows stand elsewhere than the others.
constexpr s32 port_model = 9, message_model = 11;

using profiles::Motion;

inline constexpr Global<Text[14]> model_names{0x803B5EF0};
// The plates fill indices 0 to 16 and the fixtures follow. The values of the pages have just 15
// and 16 for themselves, so a third page row would mean renumbering Item.
inline constexpr Global<MenuRow[s32(FirstFixture) + fixture_count]> items{0x803B5F28};
inline constexpr Global<ListLayout> layout{0x803B64E8};
// The scene is built with colour, while the two lists are given the colours of their own columns.
inline constexpr Global<u32> colour{0x803B65A8}, source_colour{0x803B65AC}, page_colour{0x803B65B0};
inline constexpr Global<Motion> source_motion{0x803B942C}, page_motion{0x803B9440};
inline constexpr Global<HintRow> hints{0x803B9454};
// snaps is set when the step or the port changes and cleared by records_draw.
inline constexpr Global<SceneState> state{0x803BA7D0};

constexpr FixtureImages fixture_images{Text{0x803B8C10}, Text{0x803B8C20}, Text{0x803B8C28}, Text{0x803B8C2C}};
constexpr PlateImages source_images{Text{0x803B8C30}, Text{0x803B8C40}}, erase_images{Text{0x803B8C48}, Text{0x803B8C58}},
    page_images{Text{0x803B8C60}, Text{0x803B8C70}};
inline const MenuScene scene{items, state, {model_names, 0b1111'1000'0111, colour}, fixture_images, FirstFixture};

extern Routine<void()> records_draw;

}
