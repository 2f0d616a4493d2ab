// What the window's events need of the menus. The main thread makes these calls.
#pragma once

#include "base/files.h"

#include <vector>

#include <SDL.h>

namespace dravik {

class Menus {
public:
    virtual ~Menus() = default;

    virtual void queue_event(const SDL_Event& event) = 0;
    virtual void note_mouse_motion() = 0;  // also while no events are passed on
    virtual bool should_show_cursor() = 0;

    // The player closes the window. False when there is nothing to ask, because no game runs: then the program ends.
    virtual bool open_quit_game_prompt() = 0;

    virtual void drop_files(const std::vector<base::Path>& paths) = 0;
};

}
