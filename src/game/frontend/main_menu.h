// The main menu, whose first row also chooses how many play.
#pragma once

#include "game/frontend/furniture.h"
#include "game/frontend/screens.h"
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
    Title,
    FirstButton,
    FirstWord,
    SecondButton,
    SecondWord,
    Cursor,
    CountMarker,
};
constexpr s32 row_count = 10;

struct Motion {
    f32 speed, threshold, count_plate_nearness, out, spin, cursor_size, music_fade;
};

// A row's word is faint, or gone, while its slide lies between these.
struct LabelBounds {
    f32 faint_upper, faint_lower, gone_upper, gone_lower, pulsing;
};

inline constexpr Global<ElementDescriptor> panel{0x803B65B8};
inline constexpr Global<s8[row_count]> offered{0x803B65E4};
inline constexpr Global<Text[8]> model_names{0x803B65F0};
inline constexpr Global<MenuItem[18]> items{0x803B6610};
inline constexpr Global<ColumnLayout> layout{0x803B6A50};
inline constexpr Global<s32> selected{0x803B6A68};
inline constexpr Global<u32> colour{0x803B6A74};
inline constexpr Global<Motion> motion{0x803B93C4};
inline constexpr Global<FixturePlaces> furniture{0x803B93E0};
inline constexpr Global<f32> passing_music_fade{0x803B9400};
inline constexpr Global<LabelBounds> label_bounds{0x803B99C0};

constexpr Text plain_number_format{0x803B8CD8}, number_format{0x803B8CDC};
constexpr Text title_image{0x803B8CE0}, first_button_image{0x803B8CF0}, second_button_image{0x803B8CF4},
    cursor_image{0x803B8CF8};
constexpr Text row_out{0x803B8D00}, row_at_rest{0x803B8D10}, count_out{0x803B8D18}, count_at_rest{0x803B8D28};
constexpr Text marker_out{0x803B8D30}, marker_at_rest{0x803B8D38};

constexpr s32 title_text = 39, row_texts = 20;

extern Routine<UpdateElement> draw_menu_panel;

}
