#include "input/scan.h"

#include "input/devices.h"

namespace zarninput {

bool Scan::is_cancelled_by(const SDL_Event& event, const Controls& controls) const
{
    if (event.type == SDL_MOUSEBUTTONDOWN) return true;
    if (event.type == SDL_KEYDOWN) return event.key.keysym.scancode == SDL_SCANCODE_ESCAPE;
    if (event.type != SDL_CONTROLLERBUTTONDOWN) return false;

    // Whoever asked for a key with a controller may have no keyboard at hand.
    if (device == InputDevice::Controller && !controls.drives(event.cbutton.which, player)) return false;
    return controls.toggles_menus(event);
}

std::optional<InputField> Scan::binding_from(const SDL_Event& event, const Controls& controls) const
{
    // Directions move the focus in the menus, and can't also act on what has it.
    if (device == InputDevice::Keyboard) {
        if (event.type != SDL_KEYDOWN || event.key.repeat) return {};
        const SDL_Scancode code = event.key.keysym.scancode;
        return is_menu_input(input) && is_arrow(code) ? std::nullopt : std::optional(key(code));
    }
    const bool takes_directions =
        input != GameInput::TOGGLE_MENU && input != GameInput::ACCEPT_MENU && input != GameInput::APPLY_MENU;
    if (event.type == SDL_CONTROLLERBUTTONDOWN && controls.drives(event.cbutton.which, player)) {
        const int number = event.cbutton.button;
        const bool is_direction = number >= SDL_CONTROLLER_BUTTON_DPAD_UP && number <= SDL_CONTROLLER_BUTTON_DPAD_RIGHT;
        if (takes_directions || !is_direction) return button(number);
    } else if (event.type == SDL_CONTROLLERAXISMOTION && controls.drives(event.caxis.which, player) && takes_directions) {
        const float value = axis_value(event.caxis.value);
        if (value > press_threshold) return positive(event.caxis.axis);
        if (value < -press_threshold) return negative(event.caxis.axis);
    }
    return {};
}

void Scan::store(InputField field, int profile, Controls& controls) const
{
    if (profile == no_profile) return;
    controls.change_bindings(profile, [&](InputProfile& changed) { changed.bindings(input).at(binding_index) = field; });
}

}
