// What the renderer is told of the player's settings.
#pragma once

#include <functional>

namespace dravik {

// Whenever they may have changed, from before they are loaded. Then the function is called too.
void send_graphics_settings(const std::function<void()>& changed = [] {});

}
