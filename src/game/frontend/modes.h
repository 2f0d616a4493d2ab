// The screen on which the players choose what kind of race they drive.
#pragma once

#include "game/frontend/furniture.h"
#include "game/frontend/screens.h"
#include "game/text/elements.h"

namespace game::frontend::modes {

constexpr s32 mode_count = 7;
enum Item : s32 { Cursor = mode_count, FirstButton, FirstWord, SecondButton, SecondWord, Title };

struct Motion {
    f32 threshold, speed, out, spin;
};

// A row's word is gone, or faint, while its slide lies between these.
struct LabelBounds {
    f32 gone_lower, gone_upper, faint_lower, faint_upper, pulsing;
};

inline constexpr Global<Text[8]> model_names{0x803B42D4};
inline constexpr Global<MenuRow[13]> items{0x803B42F4};
inline constexpr Global<ColumnLayout> layout{0x803B463C};
inline constexpr Global<ElementDescriptor> panel{0x803B4654};
inline constexpr Global<s8[4 * mode_count]> offered{0x803B4680};  // to one to four players
inline constexpr Global<s32> selected{0x803B469C};
inline constexpr Global<u32> colour{0x803B46A4};
inline constexpr Global<Motion> motion{0x803B951C};
inline constexpr Global<HintRow> furniture{0x803B952C};
inline constexpr Global<LabelBounds> label_bounds{0x803B9820};

constexpr Text cursor_image{0x803B8864}, first_button_image{0x803B886C}, second_button_image{0x803B8870},
    title_image{0x803B8874};
constexpr Text row_out{0x803B8884}, row_at_rest{0x803B8894};

constexpr s32 title_text = 40, row_texts = 22;

extern Routine<UpdateElement> draw_mode_list_panel;

}
