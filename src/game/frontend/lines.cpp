#include "game/frontend/lines.h"

#include "game/frontend/screens.h"
#include "game/menus/column.h"
#include "game/text/font.h"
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

void set_choice_colour(bool chosen) { set_text_color(chosen ? pulsing_colour : normal_colour); }

}
