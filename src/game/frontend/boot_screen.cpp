// The title picture, with which the game begins.

#include "game/core/clock.h"
#include "game/core/controllers.h"
#include "game/core/game_state.h"
#include "game/frontend/screens.h"
#include "game/menus/pak_messages.h"
#include "game/saves/paks.h"
#include "game/saves/profile_block.h"
#include "game/text/elements.h"

#include <algorithm>

namespace game::frontend {

constexpr Global<ElementDescriptor[2]> title_picture{0x803B4284};
constexpr Global<ElementGroup> title{0x803B42CC};
constexpr Global<u8> is_shown{0x803B42D0};
constexpr f32 title_seconds = 3;

static bool is_button_held()
{
    return std::ranges::any_of(frame_held, [](u32 held) { return held & button_start; });
}

static void show_title()
{
    if (is_shown) return;
    title = start_hud_element_group(0, 0, title_picture, title_picture.size());
    is_shown = 1;
    game_clock_start_timer(title_seconds);
}

static void leave()
{
    unlink_hud_elements(std::exchange(*address_of(title), nullptr));
    is_shown = 0;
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
