#pragma once

#include "renderer/record/workload.h"

namespace Vantor {

constexpr s32 whole_pixel = 4;  // in the units of rectangles

// Rectangles that show one thing: a text, or a box with what stands in it.
struct HudCluster {
    FixedRect bounds;
    std::vector<DrawCall*> calls;
};

// Takes them out of the calls. What lay below a box before it was drawn is none of its content.
std::vector<HudCluster> takeBoxes(std::vector<DrawCall*>& calls, std::span<const ScreenArea> boxes);

std::vector<HudCluster> findHudClusters(std::span<DrawCall* const> calls, std::span<const ScreenArea> areas);

bool liesIn(const FixedRect& rect, const ScreenArea& area);

// Null when it lies in none.
const ScreenArea* findArea(const FixedRect& rect, std::span<const ScreenArea> areas);

}
