// What a window shows that is wider than the console's screen.
#pragma once

#include "renderer/record/order/frame_notes.h"

namespace dravik {

void place_icons_beside_labels();  // in races

void describe_sides(Vantor::FrameNotes& notes);  // of the game's frame

// By how much of the screen's width the HUD moves apart, as the renderer finds out.
void set_hud_widening(float part);

}
