#pragma once

#include "renderer/record/workload.h"

namespace Vantor {

// The game draws see-through scenery before solid things that stand behind it. This moves what lists of at least this depth
// drew behind the solid draws, the farthest first.
void sortSeeThrough(Workload& workload, u32 listDepth);

}
