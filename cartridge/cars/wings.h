// The wings come in three classes, the better the more swept. Each carries a fin at its tip.
#pragma once

#include "cartridge/models/mesh.h"

namespace cartridge {

constexpr s32 wing_classes = 3;
constexpr f32 wing_span = 3;  // which fits into a car

// Those of the right side.
Mesh wing(s32 wing_class);
Mesh wing_tip(s32 wing_class);

}
