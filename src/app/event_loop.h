// The one place where SDL's events enter the program. Only the main thread comes here.
#pragma once

#include "app/menus.h"
#include "input/input.h"

namespace dravik {

class EventLoop {
    zarninput::Input& input;
    Menus& menus;
    bool window_close_requested = false;
    bool is_quitting = false;
    std::vector<base::Path> dropped_files;

public:
    EventLoop(zarninput::Input& input, Menus& menus) : input(input), menus(menus) {}

    void handle_event(const SDL_Event& event);

    // One round: waits a moment for an event, and handles all that are there. False once the player has asked to quit.
    [[nodiscard]] bool handle_events();
};

}
