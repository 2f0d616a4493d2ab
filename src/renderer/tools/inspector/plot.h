// Lines over the last frames, in milliseconds.
#pragma once

#include "renderer/present/frames/frame_times.h"

#include <span>

namespace Vantor {

struct PlottedLine {
    const char* name;
    bool isShown = true;  // a click on its name changes that
};

void drawPlot(const char* title, std::span<PlottedLine> lines, std::span<const FrameTimeHistory> histories);

}
