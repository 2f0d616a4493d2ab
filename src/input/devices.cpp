#include "input/devices.h"

#include "settings/settings.h"

#include <algorithm>
#include <cmath>

namespace zarninput {

bool is_alt_enter(const SDL_Keysym& key) { return key.scancode == SDL_SCANCODE_RETURN && key.mod & KMOD_ALT; }

template <std::size_t count> void Devices::Switches<count>::press(std::size_t number, bool counts)
{
    if (number >= count) return;
    withheld[number] = !counts;
    if (counts) held[number] = tapped[number] = true;
}

template <std::size_t count> void Devices::Switches<count>::give_back(std::size_t number)
{
    if (number < count && withheld[number]) press(number, true);
}

template <std::size_t count> void Devices::Switches<count>::release(std::size_t number)
{
    if (number < count) held[number] = withheld[number] = false;
}

void Devices::handle_event(const SDL_Event& event, bool takes_press)
{
    switch (event.type) {
    case SDL_KEYDOWN:
        if (!event.key.repeat) keys.press(event.key.keysym.scancode, takes_press);
        break;
    case SDL_KEYUP: keys.release(event.key.keysym.scancode); break;
    case SDL_CONTROLLERBUTTONDOWN: controllers[event.cbutton.which].buttons.press(event.cbutton.button, takes_press); break;
    case SDL_CONTROLLERBUTTONUP: controllers[event.cbutton.which].buttons.release(event.cbutton.button); break;
    case SDL_CONTROLLERAXISMOTION:
        if (event.caxis.axis < SDL_CONTROLLER_AXIS_MAX)
            controllers[event.caxis.which].axes[event.caxis.axis] = event.caxis.value;
        break;
    case SDL_CONTROLLERDEVICEREMOVED: controllers.erase(event.cdevice.which); break;
    }
}

void Devices::give_back(const SDL_Event& press)
{
    if (press.type == SDL_KEYDOWN && !press.key.repeat) keys.give_back(press.key.keysym.scancode);
    if (press.type == SDL_CONTROLLERBUTTONDOWN) controllers[press.cbutton.which].buttons.give_back(press.cbutton.button);
}

void Devices::forget_taps()
{
    keys.tapped.reset();
    for (auto& [id, controller] : controllers) controller.buttons.tapped.reset();
}

// From 0 to 1. Of several controllers, the one that is pushed furthest counts.
float Devices::value_of(InputField field, int player, const Controls& controls) const
{
    const int id = field.input_id;
    if (field.belongs_to(InputDevice::Keyboard)) return keys.is_down(id);
    if (!field.belongs_to(InputDevice::Controller)) return 0;

    float value = 0;
    for (const auto& [number, controller] : controllers) {
        if (!controls.drives(number, player)) continue;
        if (field.input_type == InputType::ControllerDigital) value = std::max(value, float(controller.buttons.is_down(id)));
        else value = std::max(value, id > 0 ? axis_value(controller.axes[id - 1]) : -axis_value(controller.axes[-id - 1]));
    }
    return value;
}

PortState Devices::read_profile(int player, InputDevice device, const Controls& controls) const
{
    PortState state;
    const int profile = controls.get_player_profile_index(player, device);
    if (profile == no_profile) return state;

    std::array<float, game_input_count> sums = {};
    for (const GameInputInfo& info : game_inputs) {
        for (const InputField& field : controls.profiles[profile].bindings(info.input)) {
            const float value = value_of(field, player, controls);
            sums[int(info.input)] += value;
            if (value < press_threshold) continue;
            state.pressed.set(int(info.input));
            state.buttons |= info.mask;
        }
    }
    const auto analog = [&](GameInput input) { return std::min(sums[int(input)], 1.0f); };
    state.x = analog(GameInput::X_AXIS_POS) - analog(GameInput::X_AXIS_NEG);
    state.y = analog(GameInput::Y_AXIS_POS) - analog(GameInput::Y_AXIS_NEG);
    return state;
}

static float apply_joystick_deadzone(float value)
{
    const float deadzone = float(dravik::joystick_deadzone) / 100;
    return std::abs(value) <= deadzone ? 0 : std::copysign((std::abs(value) - deadzone) / (1 - deadzone), value);
}

PortState Devices::read(int player, const Controls& controls) const
{
    const PortState controller = read_profile(player, InputDevice::Controller, controls);
    const PortState keyboard = read_profile(player, InputDevice::Keyboard, controls);
    const auto combine = [](float stick, float keys) { return std::clamp(apply_joystick_deadzone(stick) + keys, -1.0f, 1.0f); };
    return {std::uint16_t(controller.buttons | keyboard.buttons), combine(controller.x, keyboard.x),
            combine(controller.y, keyboard.y), controller.pressed | keyboard.pressed};
}

}
