// What is changed about the game's scenes, and what the renderer is told about them.
#pragma once

#include "guest/memory.h"
#include "renderer/record/order/frame_notes.h"

namespace dravik {

void follow_scenes();

// Of the frame that this list draws. Once, by the thread that hands the list to the renderer.
Vantor::FrameNotes take_frame_notes(guest::Ptr<void> list);

}
