#pragma once

#include "renderer/record/workload.h"

namespace Vantor {

// What goes into the sums (a - b) * c + d of one cycle. Codes 1 and 2 are the textures.
struct CombinerInputs {
    std::array<u32, 4> color, alpha;

    bool has(u32 code) const;
};
CombinerInputs combinerInputs(const Combiner& combine, u32 cycle);  // 0 or 1

// Whether a draw needs the first (0) or the second texture (1). With one cycle the console computes the combiner's second
// half, but keeps the name of its texture: `forceCycleTwo` takes that half as it stands.
bool combinerUsesTexel(const Combiner& combine, const OtherMode& mode, u32 texel, bool forceCycleTwo);

}
