// The column of a player's options, below his car. Each option has a plate for its name and one for its value.
#pragma once

#include "game/frontend/car_setup/state.h"
#include "game/frontend/menu_scene.h"
#include "game/menus/view_column.h"

namespace game::frontend::car_setup {

enum Item : s32 { FirstValue = option_count, Title = 2 * option_count, Cursor, FirstHint, item_count = FirstHint + 4 };

struct DrumMotion {
    f32 spin, cursor_size, threshold, out, speed_out, speed_back;
};

struct DrumSize {
    f32 scale, top, bottom;
};

inline constexpr Global<Text[9]> model_names{0x803AF984};
inline constexpr Global<MenuRow[4][item_count]> items{0x803AF9A8};
inline constexpr Global<ViewColumn> drum{0x803B25A8};
inline constexpr Global<u32> item_colour{0x803B305C}, row_colour{0x803B3064};
inline constexpr Global<f32> title_nearness{0x803B3060};  // with several views
inline constexpr Global<DrumMotion> drum_motion{0x803B9610};
inline constexpr Global<ViewHints> hints{0x803B96F8};
inline constexpr Global<DrumSize[2]> drum_sizes{0x803B9720};  // for one view, and for several
inline constexpr Global<s32[4]> has_drum{0x803B9B90}, drum_snaps{0x803B9BA0};

constexpr FixtureImages fixture_images{Text{0x803B8630}, Text{0x803B8640}, Text{0x803B8648}, Text{0x803B864C}};
constexpr PlateImages row_images{Text{0x803B8650}, Text{0x803B8660}};

void lay_out_drums();  // for the number of views
extern Routine<void(s32 player)> build_option_drum_items, update_option_drum;
void remove_drum(s32 player);

}
