/*
 * Draws one or two centred lines of help each time its element is updated, and keeps the element.
 * The variant decides the font, the texts and their heights. Alignment and depth are shared by all
 * text drawing, so both are set first and put back at the end.
 */
#include "game/menus/help_texts.h"

#include "game/text/elements.h"
#include "game/text/font.h"
#include "game/text/text.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

namespace game {

constexpr Text menu_help{0x8012029C};
constexpr s32 menu_hint = 33;

void draw_help_line(s16 y, Text text) { draw_text_wrapped(160, y, 320, 110, -1, 0, text); }

// Across the whole screen, over whatever is there.
GAME_ROUTINE(0x80100B8C, HudResult, draw_controls_menu_help)(HudElement&)
{
    set_text_depth(0);
    set_text_alignment(AlignH::Centre, AlignV::Middle);
    select_font_locked(help_variant == 1 ? title_font : plain_font);
    set_text_color(pulsing_colour);
    if (help_variant == 1) {
        draw_help_line(10, menu_help);
        draw_help_line(190, text_bank_strings[menu_hint]);
    } else {
        draw_help_line(185, text_bank_strings[press_start_text]);
        set_text_color(normal_colour);
    }
    set_text_alignment(AlignH::Left, AlignV::Top);
    set_text_depth(-1);
    return HudResult::Keep;
}

}
