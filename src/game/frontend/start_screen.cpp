// Waits for a player. When nobody comes, the game drives by itself.

#include "game/core/clock.h"
#include "game/core/controllers.h"
#include "game/core/game_state.h"
#include "game/frontend/screens.h"
#include "game/sound/system.h"
#include "game/text/elements.h"

namespace game::frontend {

constexpr Global<ElementDescriptor[3]> start_picture{0x803B6A78};
constexpr Global<s32> is_shown{0x803B6AE4};
constexpr Global<ElementGroup> start_screen_group{0x803B6AE8};
constexpr f32 shown_seconds = 5;
constexpr s32 start_sound_number = 79;

static void show_picture()
{
    if (is_shown) return;
    start_screen_group = start_hud_element_group(0, 0, start_picture, start_picture.size());
    game_clock_start_timer(shown_seconds);
    is_shown = 1;
    if (menu_was_open && front_end_aborted) menu_was_open = front_end_aborted = 0;
    reset_player_inputs();
}

static void leave(u32 next_state)
{
    unlink_hud_elements(std::exchange(*address_of(start_screen_group), nullptr));
    is_shown = 0;
    request_game_state(next_state);
}

GAME_ROUTINE(0x8038F454, void, run_start_screen)()
{
    if (is_passed(state_main_menu)) return;
    show_picture();
    if (menu_input_pressed & button_start) {
        start_sound(start_sound_number, 0, 1, 0);
        for (s32 player = 0; player < port_count; ++player) player_inputs[player].port = player == 0 ? 0 : no_port;
        leave(state_main_menu);
    } else if (game_clock_timer_expired()) {
        leave(state_demo_race);
    }
}

}
