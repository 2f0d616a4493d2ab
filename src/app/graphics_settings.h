// What the renderer is told of the player's settings.
#pragma once

namespace dravik {

void send_graphics_settings();  // whenever they change, from before they are loaded

}
