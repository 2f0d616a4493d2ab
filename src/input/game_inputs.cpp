#include "input/game_inputs.h"

#include <SDL.h>

namespace zarninput {

using enum GameInput;

// clang-format off
constexpr std::array<GameInputInfo, game_input_count> game_inputs = {{
    {Y_AXIS_POS, "Y_AXIS_POS", "Up", 0, {key(SDL_SCANCODE_W), key(SDL_SCANCODE_UP)}, {negative(SDL_CONTROLLER_AXIS_LEFTY)}},
    {Y_AXIS_NEG, "Y_AXIS_NEG", "Down", 0, {key(SDL_SCANCODE_S), key(SDL_SCANCODE_DOWN)},
     {positive(SDL_CONTROLLER_AXIS_LEFTY)}},
    {X_AXIS_NEG, "X_AXIS_NEG", "Left", 0, {key(SDL_SCANCODE_A), key(SDL_SCANCODE_LEFT)},
     {negative(SDL_CONTROLLER_AXIS_LEFTX)}},
    {X_AXIS_POS, "X_AXIS_POS", "Right", 0, {key(SDL_SCANCODE_D), key(SDL_SCANCODE_RIGHT)},
     {positive(SDL_CONTROLLER_AXIS_LEFTX)}},
    {A, "A", "A", 0x8000, {key(SDL_SCANCODE_SPACE)},
     {positive(SDL_CONTROLLER_AXIS_TRIGGERRIGHT), button(SDL_CONTROLLER_BUTTON_A)}},
    {B, "B", "B", 0x4000, {key(SDL_SCANCODE_LSHIFT)},
     {positive(SDL_CONTROLLER_AXIS_TRIGGERLEFT), button(SDL_CONTROLLER_BUTTON_X)}},
    {Z, "Z", "Z", 0x2000, {key(SDL_SCANCODE_Q)}, {button(SDL_CONTROLLER_BUTTON_B)}},
    {L, "L", "L", 0x0020, {key(SDL_SCANCODE_E)}, {button(SDL_CONTROLLER_BUTTON_Y)}},
    {R, "R", "R", 0x0010, {key(SDL_SCANCODE_R)}, {button(SDL_CONTROLLER_BUTTON_RIGHTSHOULDER)}},
    {START, "START", "Start", 0x1000, {key(SDL_SCANCODE_RETURN)}, {button(SDL_CONTROLLER_BUTTON_START)}},
    {C_UP, "C_UP", "C Up", 0x0008, {key(SDL_SCANCODE_T)},
     {negative(SDL_CONTROLLER_AXIS_RIGHTY), button(SDL_CONTROLLER_BUTTON_RIGHTSTICK)}},
    {C_DOWN, "C_DOWN", "C Down", 0x0004, {key(SDL_SCANCODE_G)},
     {positive(SDL_CONTROLLER_AXIS_RIGHTY), button(SDL_CONTROLLER_BUTTON_LEFTSHOULDER)}},
    {C_LEFT, "C_LEFT", "C Left", 0x0002, {key(SDL_SCANCODE_F)}, {negative(SDL_CONTROLLER_AXIS_RIGHTX)}},
    {C_RIGHT, "C_RIGHT", "C Right", 0x0001, {key(SDL_SCANCODE_H)}, {positive(SDL_CONTROLLER_AXIS_RIGHTX)}},
    {DPAD_UP, "DPAD_UP", "D-Pad Up", 0x0800, {key(SDL_SCANCODE_I)}, {button(SDL_CONTROLLER_BUTTON_DPAD_UP)}},
    {DPAD_DOWN, "DPAD_DOWN", "D-Pad Down", 0x0400, {key(SDL_SCANCODE_K)}, {button(SDL_CONTROLLER_BUTTON_DPAD_DOWN)}},
    {DPAD_LEFT, "DPAD_LEFT", "D-Pad Left", 0x0200, {key(SDL_SCANCODE_J)}, {button(SDL_CONTROLLER_BUTTON_DPAD_LEFT)}},
    {DPAD_RIGHT, "DPAD_RIGHT", "D-Pad Right", 0x0100, {key(SDL_SCANCODE_L)}, {button(SDL_CONTROLLER_BUTTON_DPAD_RIGHT)}},
    {REWIND, "REWIND", "Rewind", 0, {key(SDL_SCANCODE_BACKSPACE)}, {button(SDL_CONTROLLER_BUTTON_LEFTSTICK)},
     "Hold in a single-player race to run the race backwards. Needs Rewind on in the General settings."},
    {TOGGLE_MENU, "TOGGLE_MENU", "Toggle Menu", 0, {key(SDL_SCANCODE_ESCAPE)}, {button(SDL_CONTROLLER_BUTTON_BACK)},
     "Open or close this configuration menu from in game."},
    {ACCEPT_MENU, "ACCEPT_MENU", "Accept (Menu)", 0, {key(SDL_SCANCODE_RETURN)}, {button(SDL_CONTROLLER_BUTTON_A)},
     "In the zarn interface, performs the action for the currently highlighted item. Like pressing a button, or toggling "
     "a switch."},
    {BACK_MENU, "BACK_MENU", "Back (Menu)", 0, {key(SDL_SCANCODE_F15)}, {button(SDL_CONTROLLER_BUTTON_X)},
     "In the zarn interface, returns to the header or backs out to a previous menu."},
    {APPLY_MENU, "APPLY_MENU", "Apply (Menu)", 0, {key(SDL_SCANCODE_F)},
     {button(SDL_CONTROLLER_BUTTON_Y), button(SDL_CONTROLLER_BUTTON_START)},
     "In the zarn interface, if changes are made to a configuration that requires applying your settings, this will "
     "apply the current changes."},
    {TAB_LEFT_MENU, "TAB_LEFT_MENU", "Tab Left (Menu)", 0, {key(SDL_SCANCODE_F16)},
     {button(SDL_CONTROLLER_BUTTON_LEFTSHOULDER)},
     "In the zarn interface, switches the active tab to the one on the left of the current tab."},
    {TAB_RIGHT_MENU, "TAB_RIGHT_MENU", "Tab Right (Menu)", 0, {key(SDL_SCANCODE_F17)},
     {button(SDL_CONTROLLER_BUTTON_RIGHTSHOULDER)},
     "In the zarn interface, switches the active tab to the one on the right of the current tab."},
}};
// clang-format on

Bindings get_default_mapping(InputDevice device, GameInput input)
{
    const GameInputInfo& info = game_inputs.at(int(input));
    return device == InputDevice::Keyboard ? info.keyboard_defaults : info.controller_defaults;
}

}
