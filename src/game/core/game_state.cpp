#include "game/core/game_state.h"

namespace game {

GAME_ROUTINE(0x800B5570, void, request_game_state)(u32 state) { requested_state_flags = state; }

}
