/*
 * Translates SDL events into the tree's own, scaling pointer positions to pixels and giving
 * nothing for the rest.
 */
#include "ui/layout/input_events.h"

namespace zarnui {

static std::optional<InputEvent> to_button_event(const SDL_MouseButtonEvent& event, float pixels_per_point)
{
    // The place in this list becomes the button's number. SDL counts left, middle, right from 1,
    // so its right button, 3, becomes 1; further buttons are not passed on.
    constexpr uint8_t buttons[] = {SDL_BUTTON_LEFT, SDL_BUTTON_RIGHT, SDL_BUTTON_MIDDLE};
    const auto* const button = std::ranges::find(buttons, event.button);
    if (button == std::end(buttons)) return {};
    return PointerButton{Point{float(event.x), float(event.y)} * pixels_per_point, uint32_t(button - buttons),
                         event.type == SDL_MOUSEBUTTONDOWN};
}

std::optional<InputEvent> to_input_event(const SDL_Event& event, float pixels_per_point)
{
    switch (event.type) {
    case SDL_MOUSEMOTION: return PointerMoved{Point{float(event.motion.x), float(event.motion.y)} * pixels_per_point};
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: return to_button_event(event.button, pixels_per_point);
    case SDL_MOUSEWHEEL:
        // SDL counts turns away from the user as positive, whereas notches count downwards, hence
        // the minus. Notches are no distance in pixels and stay unscaled.
        return WheelTurned{Point{float(event.wheel.mouseX), float(event.wheel.mouseY)} * pixels_per_point,
                           {event.wheel.preciseX, -event.wheel.preciseY}};
    case SDL_KEYDOWN:
        return KeyPressed{event.key.keysym.sym, bool(event.key.keysym.mod & KMOD_SHIFT),
                          bool(event.key.keysym.mod & KMOD_CTRL)};
    case SDL_TEXTINPUT: return TextTyped{event.text.text};
    case SDL_WINDOWEVENT:
        if (event.window.event == SDL_WINDOWEVENT_LEAVE) return PointerLeft{};
    }
    return {};
}

}
