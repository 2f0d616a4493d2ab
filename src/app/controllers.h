// The controllers that are plugged in, in the order in which they came. The buttons' places are fixed.
#pragma once

#include "os/host.h"

#include <mutex>
#include <vector>

#include <SDL.h>

namespace dravik {

class Controllers {
    std::mutex mutex;  // the main thread adds and removes, the game's threads read
    std::vector<SDL_GameController*> all;

public:
    void handle_event(const SDL_Event& event);
    miravon::HostInput read(s32 port);  // of port 0 all controllers', when they all drive player 1
    void set_rumble(s32 port, bool on);
};

}
