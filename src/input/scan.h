// Binding capture: the next key, button or direction that the player presses becomes a binding.
#pragma once

#include "input/controls.h"

namespace zarninput {

struct Scan {
    int player;
    GameInput input;
    int binding_index;  // 0 or 1
    InputDevice device;

    bool is_cancelled_by(const SDL_Event& event, const Controls& controls) const;
    std::optional<InputField> binding_from(const SDL_Event& event, const Controls& controls) const;
    void store(InputField field, int profile, Controls& controls) const;
};

}
