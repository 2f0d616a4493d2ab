/*
 * Links each run state into a list when it is constructed, and renews them all together.
 */
#include "game/sound/library/run_state.h"

#include <utility>

namespace game::synth {

// Set before any constructor runs, whatever the order of the static variables.
static constinit RunStateBase* newest = nullptr;

RunStateBase::RunStateBase() : next(std::exchange(newest, this)) {}

void RunStateBase::renew_all()
{
    for (RunStateBase* state = newest; state; state = state->next) state->renew();
}

}
