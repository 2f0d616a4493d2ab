#pragma once

#include "renderer/draw/placement.h"

namespace Vantor {

// The pixels that a draw call can reach. Empty when it lies outside. The placer stands at its projection.
rhi::Rect findBounds(const Workload& workload, const PictureScale& picture, const Placer& placer, const Projection& projection,
                     const DrawCall& call);

}
