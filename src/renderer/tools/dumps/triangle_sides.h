#pragma once

#include "renderer/record/workload.h"

namespace Vantor {

// Where the middles of the triangles of perspective views lie, in twentieths of the viewport's width. The first third counts
// those beside its left edge, the last third those beside its right edge. Nothing when there are none.
std::optional<std::array<u32, 60>> countTriangleSides(const Workload& workload);

}
