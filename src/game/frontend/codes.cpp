/*
 * Checks the buttons of each frame against the next step of the selected sequence, which has to
 * follow the last one within a second.
 */
#include "game/frontend/codes.h"

#include "game/core/clock.h"
#include "game/core/devices/controllers.h"

namespace game::frontend {

constexpr Global<Ptr<ButtonSequence>> watched{0x803B4278};
constexpr Global<f32> deadline{0x803B427C};
constexpr Global<s32> steps_made{0x803B4280};

constexpr f32 seconds_per_step = 1;

GAME_ROUTINE(0x8038FF90, void, select_button_sequence)(s32 code)
{
    watched = address_of(button_sequences[code]);
    deadline = 0;
    steps_made = 0;
}

GAME_ROUTINE(0x8038F648, bool, match_button_sequence)()
{
    if (!watched) return false;
    if (clock_timer_seconds >= deadline || steps_made >= longest_code) steps_made = 0;
    const u32 held = watched->held[steps_made], pressed = watched->pressed[steps_made], others = ~(held | pressed);
    // A wrong press starts the sequence over and is not itself tried as the first step. A wrong
    // button that is merely held makes the step wait.
    if (menu_input_pressed & others) {
        steps_made = 0;
        return false;
    }
    if ((menu_input_held & held) != held || (menu_input_pressed & pressed) != pressed || menu_input_held & others) return false;
    steps_made += 1;
    deadline = clock_timer_seconds + seconds_per_step;
    return steps_made == watched->steps;
}

}
