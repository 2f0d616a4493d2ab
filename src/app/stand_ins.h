// In the places of what the program doesn't have yet. Each does nothing and says so once.
#pragma once

#include "app/menus.h"

namespace dravik {

void have_no_launcher();

class NoMenus : public Menus {
public:
    void queue_event(const SDL_Event&) override {}
    void note_mouse_motion() override {}
    bool should_show_cursor() override { return true; }
    bool open_quit_game_prompt() override { return false; }
    void drop_files(const std::vector<base::Path>&) override {}
};

}
