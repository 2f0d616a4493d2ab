#include "app/controllers.h"

#include "settings/settings.h"

#include <algorithm>

namespace dravik {

using miravon::HostInput;

// Of the console's controller.
enum Button : u16 {
    CRight = 0x0001,
    CLeft = 0x0002,
    CDown = 0x0004,
    CUp = 0x0008,
    RightShoulder = 0x0010,
    LeftShoulder = 0x0020,
    Right = 0x0100,
    Left = 0x0200,
    Down = 0x0400,
    Up = 0x0800,
    Start = 0x1000,
    Z = 0x2000,
    B = 0x4000,
    A = 0x8000,
};

static constexpr struct {
    SDL_GameControllerButton from;
    Button to;
} buttons[] = {
    {SDL_CONTROLLER_BUTTON_A, A},
    {SDL_CONTROLLER_BUTTON_X, B},
    {SDL_CONTROLLER_BUTTON_LEFTSHOULDER, LeftShoulder},
    {SDL_CONTROLLER_BUTTON_START, Start},
    {SDL_CONTROLLER_BUTTON_RIGHTSTICK, CUp},
    {SDL_CONTROLLER_BUTTON_RIGHTSHOULDER, CDown},
    {SDL_CONTROLLER_BUTTON_Y, CLeft},
    {SDL_CONTROLLER_BUTTON_B, CRight},
    {SDL_CONTROLLER_BUTTON_DPAD_UP, Up},
    {SDL_CONTROLLER_BUTTON_DPAD_DOWN, Down},
    {SDL_CONTROLLER_BUTTON_DPAD_LEFT, Left},
    {SDL_CONTROLLER_BUTTON_DPAD_RIGHT, Right},
};

static constexpr struct {
    SDL_GameControllerAxis from;
    f32 direction;
    Button to;
} axis_buttons[] = {
    {SDL_CONTROLLER_AXIS_TRIGGERLEFT, 1, Z}, {SDL_CONTROLLER_AXIS_TRIGGERRIGHT, 1, RightShoulder},
    {SDL_CONTROLLER_AXIS_RIGHTY, -1, CUp},   {SDL_CONTROLLER_AXIS_RIGHTY, 1, CDown},
    {SDL_CONTROLLER_AXIS_RIGHTX, -1, CLeft}, {SDL_CONTROLLER_AXIS_RIGHTX, 1, CRight},
};

static f32 axis(SDL_GameController* controller, SDL_GameControllerAxis which)
{
    return f32(SDL_GameControllerGetAxis(controller, which)) / 32767;
}

static f32 without_deadzone(f32 value)
{
    const f32 deadzone = f32(joystick_deadzone) / 100;
    return std::abs(value) <= deadzone ? 0 : std::copysign((std::abs(value) - deadzone) / (1 - deadzone), value);
}

static HostInput read_controller(SDL_GameController* controller)
{
    HostInput input;
    for (const auto& button : buttons)
        if (SDL_GameControllerGetButton(controller, button.from)) input.buttons |= button.to;
    for (const auto& button : axis_buttons)
        if (axis(controller, button.from) * button.direction > 0.5f) input.buttons |= button.to;
    input.stick_x = without_deadzone(axis(controller, SDL_CONTROLLER_AXIS_LEFTX));
    input.stick_y = -without_deadzone(axis(controller, SDL_CONTROLLER_AXIS_LEFTY));
    return input;
}

void Controllers::handle_event(const SDL_Event& event)
{
    const std::lock_guard lock(mutex);
    if (event.type == SDL_CONTROLLERDEVICEADDED) {
        if (SDL_GameController* controller = SDL_GameControllerOpen(event.cdevice.which)) all.push_back(controller);
    } else if (event.type == SDL_CONTROLLERDEVICEREMOVED) {
        std::erase_if(all, [&](SDL_GameController* controller) {
            const bool is_gone = SDL_JoystickInstanceID(SDL_GameControllerGetJoystick(controller)) == event.cdevice.which;
            if (is_gone) SDL_GameControllerClose(controller);
            return is_gone;
        });
    }
}

HostInput Controllers::read(s32 port)
{
    const std::lock_guard lock(mutex);
    HostInput input;
    for (std::size_t i = 0; i < all.size(); ++i) {
        if (port != (single_player_mode ? 0 : s32(i))) continue;
        const HostInput more = read_controller(all[i]);
        input.buttons |= more.buttons;
        input.stick_x += more.stick_x;
        input.stick_y += more.stick_y;
    }
    return input;
}

void Controllers::set_rumble(s32 port, bool on)
{
    constexpr u32 until_it_is_switched_off = 1'000'000;  // milliseconds
    const std::lock_guard lock(mutex);
    const u16 strength = on ? u16(0xFFFF * rumble_strength / 100) : u16(0);
    for (std::size_t i = 0; i < all.size(); ++i)
        if (port == (single_player_mode ? 0 : s32(i)))
            SDL_GameControllerRumble(all[i], strength, strength, until_it_is_switched_off);
}

}
