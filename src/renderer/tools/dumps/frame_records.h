// One of the game's frames as text. README.md describes its lines.
#pragma once

#include "renderer/present/frames/frame_watcher.h"

namespace Vantor {

// What was drawn, and what it was in the frame before. Without matches everything is new.
std::string describeWorkload(const Workload& workload, const Matches* matches);

// Where each draw call lies in a frame that was drawn of it.
void appendDrawn(std::string& text, u32 number, const DrawnFrame& frame);

}
