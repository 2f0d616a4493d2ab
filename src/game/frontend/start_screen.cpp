#include "game/frontend/start_screen.h"

#include "game/core/clock.h"
#include "game/core/devices/controllers.h"
#include "game/core/game_state.h"
#include "game/menus/help_texts.h"
#include "game/sound/system.h"
#include "game/text/font.h"
#include "game/text/text.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

namespace game::frontend {

constexpr Global<ElementDescriptor[3]> start_picture{0x803B6A78};
constexpr Global<s32> start_screen_is_shown{0x803B6AE4};
constexpr f32 shown_seconds = 5;
constexpr Text other_notice{0x803B8D64};

GAME_ROUTINE(0x803AE51C, HudResult, draw_screen_notice)(HudElement&)
{
    begin_texts(AlignH::Centre, AlignV::Middle);
    set_text_color(pulsing_colour);
    if (help_variant == 1) {
        select_font_locked(title_font);
        draw_help_line(190, other_notice);
    } else {
        select_font_locked(plain_font);
        draw_help_line(185, text_bank_strings[press_start_text]);
        select_font_locked(small_font);
        draw_text_in_color(screen_middle, 205, shadow_colour, text_bank_strings[start_footnote_text]);
    }
    end_texts();
    return HudResult::Keep;
}

static void show_picture()
{
    if (start_screen_is_shown) return;
    open_group(start_screen_group, start_picture);
    game_clock_start_timer(shown_seconds);
    start_screen_is_shown = 1;
    if (menu_was_open && front_end_aborted) menu_was_open = front_end_aborted = 0;
    reset_player_inputs();
}

static void leave(u32 next_state)
{
    close_group(start_screen_group);
    start_screen_is_shown = 0;
    request_game_state(next_state);
}

GAME_ROUTINE(0x8038F454, void, run_start_screen)()
{
    if (is_passed(state_main_menu)) return;
    show_picture();
    if (menu_input_pressed & button_start) {
        start_sound(game_start_sound, 0, 1, 0);
        for (s32 player = 0; player < port_count; ++player) player_inputs[player].port = player == 0 ? 0 : no_port;
        leave(state_main_menu);
    } else if (game_clock_timer_expired()) {
        leave(state_demo_race);
    }
}

}
