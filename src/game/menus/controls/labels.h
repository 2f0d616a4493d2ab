// The words of the menus of controls, and the pictures of the controls beside them.
#pragma once

#include "game/menus/controls/state.h"
#include "game/text/elements.h"
#include "game/text/text.h"

namespace game::controls {

// By how far a plate has slid, its words are hidden or pulse.
struct LabelLimits {
    f32 hidden_below, hidden_above, pulsing_from;
};
inline constexpr Global<LabelLimits> label_limits{0x8012483C};

constexpr s32 named_title_text = 37, invitation_text = 38, rumble_texts = 17, row_texts = 19;
constexpr Text numbered_title_format{0x80120240};

// The pictures are square cells of one image: of each control, of the stick as a pedal, and of the mark beside a clash.
constexpr s32 pedal_stick_picture = 26, clash_picture = 27;
inline constexpr Global<s32[28]> picture_cells{0x8011407C};
constexpr Text split_screen_pictures{0x80120234};

// The parts of the detail of a picture's element. Its line counts from 1.
constexpr s32 picture_line = 0xF, picture_is_mark = 0xF0, picture_is_new = 0xF00, picture_player_shift = 12;

extern Routine<UpdateElement> draw_controls_menu, update_controls_menu_icon;

}
