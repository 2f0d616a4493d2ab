#include "game/results/pages.h"

#include "game/results/best_times.h"
#include "game/results/code_page.h"
#include "game/results/ghost_page.h"
#include "game/results/names.h"
#include "game/results/results.h"
#include "game/results/unlocks.h"
#include "game/text/text_style.h"

namespace game {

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
    case ResultsPage::Code: draw_code_page(); break;
    case ResultsPage::Names: draw_keyboards(); break;
    case ResultsPage::Ghost: draw_ghost_save_page(); break;
    case ResultsPage::BestTimes: draw_best_times(); break;
    }
    set_text_depth(-1);
    return HudResult::Keep;
}

}
