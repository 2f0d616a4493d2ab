/*
 * Decides on each run of check_controller_paks whether to hold the players on a warning or to ask
 * for the next game state. needs_warning looks through the ports and counts in full_paks the
 * usable paks without room. is_answered opens the warning group and takes the buttons, while
 * draw_pak_space_panel reads full_paks and wants_manager to pick the words and answers. Once no
 * warning is needed, or it has been answered, run_check closes the group and requests the pak
 * manager or the start screen.
 */
#include "game/frontend/paks/check.h"

#include "game/core/devices/rumble.h"
#include "game/menus/menu_sounds.h"
#include "game/menus/message_panels.h"
#include "game/menus/pak_messages.h"
#include "game/saves/paks/paks.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/profiles/profile_files.h"
#include "game/text/composed.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

namespace game::frontend::paks {

constexpr Global<u8> wants_manager{0x803B839C}, full_paks{0x803B83A0};
constexpr Global<ElementGroup> warning_group{0x803B83C8};

// Who has just been asked about a damaged pak needs no second warning.
static bool needs_warning()
{
    if (open_profiles->first || std::ranges::none_of(controllers, [](auto& controller) { return controller.connected != 0; }))
        return false;
    s32 usable = 0;
    for (s32 port = 0; port < port_count; ++port) {
        // Ports without a pak, unusable paks and rumble paks are passed over. A single pak with
        // room ends the search, so full_paks is written only after every port was tried: two full
        // paks and no other give 2.
        if (!get_pak_port_result(port) || get_pak_port_mode(port) || pak_port_rumble_flag(port)) continue;
        if (has_room_for_profile(port)) return false;
        ++usable;
    }
    full_paks = usable;
    return usable > 0 || !pak_message_seen;
}

static bool is_answered()
{
    if (!warning_group) {
        open_group(warning_group, warning);
        set_player_flag_a(all_ports, 1);
        set_player_flag_b(all_ports, 1);
    }
    // With no full pak there is nothing to clear, so going on is the only answer.
    if (!full_paks) {
        wants_manager = 0;
    } else if (menu_input_pressed & (button_up | button_down)) {
        play_menu_move_sound(menu_input_pressed);
        wants_manager = !wants_manager;
    }
    if (!(menu_input_pressed & (button_start | button_a))) return false;
    play_menu_adjust_sound(menu_input_pressed);
    return true;
}

static void run_check()
{
    if (!warning_group) wants_manager = 0, pak_message_seen = 0;
    if (needs_warning() && !is_answered()) return;
    close_group(warning_group);
    profile_pages_needed = bytes_to_pak_pages(profile_size);
    request_game_state(wants_manager ? state_pak_manager : state_start_screen);
}

GAME_ROUTINE(0x803AF744, HudResult, draw_pak_space_panel)(HudElement&)
{
    const Ptr<Text> texts = text_bank_strings;
    begin_texts(AlignH::Centre, AlignV::Middle);
    select_font_locked(plain_font);
    set_text_color(normal_colour);
    const FormattedWithin<1024> message(warning_format, texts[full_paks ? no_room_text : no_pak_text], texts[no_saving_text],
                                        texts[profile_text], texts[needs_text], bytes_to_pak_pages(profile_size),
                                        texts[pages_text]);
    draw_text_wrapped(screen_middle, 90, 300, 220, -1, 0, message);

    const s32 line = get_line_height(), y = 200 - 3 * line;
    // select_choice_style sets the style and also returns the shift of the line, so it has to run
    // before its text is drawn.
    draw_text(screen_middle, y - select_choice_style(!wants_manager), texts[message_texts::go_on]);
    if (full_paks) draw_text(screen_middle, y + line - select_choice_style(wants_manager), texts[make_room_text]);
    end_texts();
    return HudResult::Keep;
}

}

namespace game::frontend {

GAME_ROUTINE(0x8038A400, void, check_controller_paks)() { paks::run_check(); }

}
