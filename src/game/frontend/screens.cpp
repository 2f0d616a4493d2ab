#include "game/frontend/screens.h"

#include "game/core/game_state.h"

namespace game::frontend {

bool is_passed(u32 next_state)
{
    if (target_screen_flags == state_flags) target_screen_flags = state_start;
    if (target_screen_flags == state_start) return false;
    request_game_state(next_state);
    return true;
}

}
