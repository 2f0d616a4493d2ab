// For those who handle the window's events without an interface.
#pragma once

#include "app/menus.h"

namespace dravik {

class NoMenus : public Menus {
public:
    void queue_event(const SDL_Event&) override {}
    void note_mouse_motion() override {}
    bool should_show_cursor() override { return true; }
    bool open_quit_game_prompt() override { return false; }
    void drop_files(const std::vector<base::Path>&) override {}
};

}
