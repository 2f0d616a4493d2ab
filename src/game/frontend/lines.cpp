#include "game/frontend/lines.h"

#include "game/frontend/screens.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

#include <algorithm>

namespace game::frontend {

constexpr s32 lower_margin = 4;

void Lines::add(Text text)
{
    draw_centred(x, y, text);
    width = std::max<s32>(width, measure_text_width(text, whole_text));
    skip();
}

void Lines::skip() { y += get_line_height() - squeeze; }

void Lines::frame(Ptr<TextPanel> panel, s32 top, s32 margin) const
{
    const s32 half = width / 2 + margin;
    update_hud_element_group(panel, screen_middle - half, top, screen_middle + half, y + lower_margin);
}

void draw_adjoining_answers(s32 x, s32 y, bool is_yes)
{
    constexpr s32 gap = 5;
    const Text yes = grouped_text(answer_texts, 0);
    set_text_color(choice_colour(is_yes));
    draw_text(right_align_text_x(yes, x - gap), y, yes);
    set_text_color(choice_colour(!is_yes));
    draw_text(x + gap, y, grouped_text(answer_texts, 1));
}

}
