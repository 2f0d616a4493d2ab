// What the player does to a tree.
#pragma once

#include "ui/layout/geometry.h"

#include <optional>
#include <string>
#include <variant>

#include <SDL_events.h>

namespace zarnui {

struct PointerMoved {
    Point position;
};
struct PointerLeft {
    bool is_elsewhere = false;  // on another screen, which will hear when a held button is let go
};
struct PointerButton {
    Point position;
    uint32_t button;  // 0 left, 1 right, 2 middle
    bool pressed;
};
struct WheelTurned {
    Point position;
    Point notches;  // to the right and down
};
struct KeyPressed {
    SDL_Keycode key;
    bool shift = false, control = false;
};
struct TextTyped {
    std::string text;
};

using InputEvent = std::variant<PointerMoved, PointerLeft, PointerButton, WheelTurned, KeyPressed, TextTyped>;

// Nothing for events that mean nothing to a tree.
std::optional<InputEvent> to_input_event(const SDL_Event& event, float pixels_per_point = 1);

}
