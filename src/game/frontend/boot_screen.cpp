#include "game/frontend/boot_screen.h"

#include "game/core/clock.h"
#include "game/core/data/heap.h"
#include "game/core/devices/controllers.h"
#include "game/core/game_state.h"
#include "game/menus/pak_messages.h"
#include "game/saves/paks/paks.h"
#include "game/saves/profiles/profile_block.h"
#include "game/text/composed.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_layer.h"
#include "game/text/text_style.h"

#include <algorithm>

namespace game::frontend {

constexpr Global<ElementDescriptor[2]> title_picture{0x803B4284};
constexpr Global<ElementGroup> title{0x803B42CC};
constexpr Global<u8> boot_screen_is_shown{0x803B42D0};
constexpr f32 title_seconds = 3;

constexpr Global<s32[2]> version{0x8002E440};
constexpr u32 buttons_for_version = 0x3C000;

GAME_ROUTINE(0x803A6A28, HudResult, draw_notice_panel)(HudElement&)
{
    begin_texts(AlignH::Centre, AlignV::Middle);
    select_font_locked(0);
    set_font_fixed_width(false);
    set_letter_spacing(2);
    set_text_color(normal_colour);
    draw_text_wrapped(screen_middle, 165, 288, 110, -1, 0, text_bank_strings[notice_text]);
    set_text_color(bright_colour);
    if (frame_held[0] == buttons_for_version) draw_text(210, 30, Formatted(version_format, version[0], version[1]));
    if (expansion_memory_flag) draw_text(screen_middle, 10, text_bank_strings[expansion_text]);
    set_font_fixed_width(true);
    set_letter_spacing(-1);
    end_texts();
    return HudResult::Keep;
}

static bool is_button_held()
{
    return std::ranges::any_of(frame_held, [](u32 held) { return held & button_start; });
}

static void show_title()
{
    if (boot_screen_is_shown) return;
    open_group(title, title_picture);
    boot_screen_is_shown = 1;
    game_clock_start_timer(title_seconds);
}

static void leave()
{
    close_group(title);
    boot_screen_is_shown = 0;
    request_game_state(title_was_seen ? state_start_screen : state_pak_check);
    title_was_seen = 1;
}

// Who holds the button while the console is switched on wants to put his paks in order.
GAME_ROUTINE(0x8039A2A0, void, run_boot_screen)()
{
    if (!paks_started) {
        start_pak_thread(pak_message_loop);
        service_controller_paks(1, 0);
        start_completed = paks_started = 1;
        if (is_button_held()) {
            profile_pages_needed = bytes_to_pak_pages(profile_size);
            return request_game_state(state_pak_manager);
        }
    }
    show_title();
    const bool skipped = title_was_seen && menu_input_pressed & (button_a | button_start | button_b);
    if (skipped || game_clock_timer_expired()) leave();
}

}
