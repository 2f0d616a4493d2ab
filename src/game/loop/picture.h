// The picture of a frame: begun before the frame's logic runs, and handed to the scheduler when it is complete.
#pragma once

#include "guest/routine.h"

namespace game {

// Once at start, when the heap exists.
void create_picture_buffers();

extern Routine<void()> begin_gfx_frame, submit_gfx_task;

}
