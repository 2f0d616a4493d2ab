// Tells mods what has happened to their elements.
#pragma once

namespace zarnui {

// On a thread of the game, once a frame. Each callback runs with its element's context open. While another thread has that open,
// its callbacks wait for the next frame.
void run_mod_callbacks();

}
