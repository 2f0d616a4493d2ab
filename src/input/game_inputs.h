// What keys and buttons can be bound to: the console's controller, Rewind, and what steers the menus.
#pragma once

#include "input/input_field.h"

#include <array>

namespace zarninput {

// clang-format off
enum class GameInput {
    Y_AXIS_POS, Y_AXIS_NEG, X_AXIS_NEG, X_AXIS_POS,
    A, B, Z, L, R, START,
    C_UP, C_DOWN, C_LEFT, C_RIGHT,
    DPAD_UP, DPAD_DOWN, DPAD_LEFT, DPAD_RIGHT,
    REWIND,
    TOGGLE_MENU, ACCEPT_MENU, BACK_MENU, APPLY_MENU, TAB_LEFT_MENU, TAB_RIGHT_MENU,
};
// clang-format on
inline constexpr int game_input_count = int(GameInput::TAB_RIGHT_MENU) + 1;

using Bindings = std::array<InputField, 2>;  // either presses the input

struct GameInputInfo {
    GameInput input;
    const char* enum_name;  // in the player's file
    const char* name;
    std::uint16_t mask;  // in the console's word of buttons
    Bindings keyboard_defaults, controller_defaults;
    const char* description = "";
};

// In the order of `GameInput`.
extern const std::array<GameInputInfo, game_input_count> game_inputs;

Bindings get_default_mapping(InputDevice device, GameInput input);

constexpr bool is_menu_input(GameInput input) { return input >= GameInput::TOGGLE_MENU; }

// Without these two, nobody could reach the menu to bind them again.
constexpr bool is_input_clearable(GameInput input)
{
    return input != GameInput::TOGGLE_MENU && input != GameInput::ACCEPT_MENU;
}

}
