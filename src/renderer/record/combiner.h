#pragma once

#include "renderer/record/workload.h"

namespace Vantor {

// Whether a draw needs the first (0) or the second texture (1). With one cycle the console computes the combiner's second
// half, but keeps the name of its texture: `forceCycleTwo` takes that half as it stands.
bool combinerUsesTexel(const Combiner& combine, const OtherMode& mode, u32 texel, bool forceCycleTwo);

}
