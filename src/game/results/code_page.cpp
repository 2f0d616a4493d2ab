#include "game/results/code_page.h"

#include "game/text/composed.h"
#include "game/text/font.h"
#include "game/text/panels.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

#include <algorithm>

namespace game {

constexpr Global<Ptr<TextPanel>> code_panel{0x80146208};

constexpr s32 code_heading_text = 64, code_advice_text = 65;
constexpr s32 longest_code = 22, code_cell = 10;
constexpr s32 heading_y = 80, code_y = 95, advice_y = 120;

void open_code_page()
{
    constexpr s32 half_width = 77;
    code_panel =
        open_panel(screen_middle - half_width, heading_y - 10, screen_middle + half_width, advice_y + 16, dark_panel_alpha);
}

void close_code_page() { close_panel(code_panel); }

// In two lines, each character in a cell of its own.
void draw_code_page()
{
    select_font_locked(plain_font);
    set_text_color(normal_colour);
    draw_centred(screen_middle, heading_y, text_bank_strings[code_heading_text]);
    draw_centred(screen_middle, advice_y, text_bank_strings[code_advice_text]);

    const s32 length = std::min(text_length(series_code), longest_code), columns = (length + 1) / 2;
    for (s32 i = 0; i < length; ++i)
        draw_centred(screen_middle + code_cell * (2 * (i % columns) + 1 - columns) / 2, code_y + code_cell * (i / columns),
                     OneCharacter(series_code[i]));
}

}
