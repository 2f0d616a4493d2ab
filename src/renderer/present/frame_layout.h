// What the port tells the renderer about the frame that it is about to send.
#pragma once

namespace Vantor {

// In a picture as wide as the window, what is anchored to an edge goes all the way there, whatever the player has chosen.
void set_frame_fills_window(bool fills);
bool frame_fills_window();

}
