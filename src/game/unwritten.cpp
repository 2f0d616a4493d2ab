// Routines that are called from C++ but not written yet. The player's cartridge brings them.

#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/frontend/screens.h"
#include "game/hud/upwards.h"
#include "game/loop/game_loop.h"
#include "game/loop/screens.h"
#include "game/menus/bindings.h"
#include "game/menus/pak_messages.h"
#include "game/menus/pause_box.h"
#include "game/menus/settings_screens.h"
#include "game/race/upwards.h"
#include "game/saves/awards.h"
#include "game/saves/pak_scan.h"
#include "game/saves/profile_files.h"
#include "game/scene/nodes.h"
#include "game/scene/upwards.h"
#include "game/vehicle/upwards.h"

namespace game {}

namespace game::frontend {

CARTRIDGE_ROUTINE(0x80391470, reset_frontend_car_slots);
CARTRIDGE_ROUTINE(0x8039156C, reset_car_model_cache);

}

// The demonstration cartridge needs these, though it has not all menus so far: here they do next to nothing.

namespace game {

static void leave_settings()
{
    if (state_flags & state_profiles) close_options_menus();
    else if (state_flags & front_end_states) request_game_state(state_main_menu);
    else set_menu_box_kind(MenuBox::Pause);
}

GAME_STAND_IN(0x800D91A0, void, run_controls_screen)() { leave_settings(); }
GAME_STAND_IN(0x800D7DC4, void, close_options_menus)() { std::ranges::fill(controls_menu_open, 0); }

}

namespace game::frontend {

// Without this screen a race begins at once.
GAME_STAND_IN(0x803A1EAC, void, run_car_setup_screen)()
{
    save_race_profile(false);
    request_game_state(state_race_load);
}

}
