#include "game/results/pages.h"

#include "game/results/best_times.h"
#include "game/results/ghost_page.h"
#include "game/results/names.h"
#include "game/results/results.h"
#include "game/results/unlocks.h"
#include "game/text/composed.h"
#include "game/text/font.h"
#include "game/text/text.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

namespace game {

constexpr s32 code_heading_text = 64, code_advice_text = 65;
constexpr s32 longest_code = 22, code_cell = 10;

// In two lines, each character in a cell of its own.
static void draw_code()
{
    select_font_locked(plain_font);
    set_text_color(normal_colour);
    draw_centred(160, 80, text_bank_strings[code_heading_text]);
    draw_centred(160, 120, text_bank_strings[code_advice_text]);

    const s32 length = std::min(text_length(series_code), longest_code), columns = (length + 1) / 2;
    for (s32 i = 0; i < length; ++i)
        draw_centred(160 + code_cell * (2 * (i % columns) + 1 - columns) / 2, 95 + code_cell * (i / columns),
                     OneCharacter(series_code[i]));
}

static void draw_keyboards()
{
    for (s32 player = 0; player < player_count; ++player)
        if (enters_name[player] == 1) draw_name_entry_keyboard(player);
}

GAME_ROUTINE(0x80105480, HudResult, draw_results_page)(HudElement&)
{
    set_text_depth(0);
    switch (results_page) {
    case ResultsPage::None: break;
    case ResultsPage::Unlocks: draw_results_unlocks(); break;
    case ResultsPage::Code: draw_code(); break;
    case ResultsPage::Names: draw_keyboards(); break;
    case ResultsPage::Ghost: draw_ghost_save_page(); break;
    case ResultsPage::BestTimes: draw_best_times(); break;
    }
    set_text_depth(-1);
    return HudResult::Keep;
}

}
