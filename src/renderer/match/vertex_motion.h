// Follows what changes its shape, or slides its texture, under one matrix.
#pragma once

#include "renderer/match/drawn_parts.h"

namespace Vantor {

// Writes the velocities of the vertices that a matrix moves, as far as its group wants them.
void matchVertices(Workload& workload, const Workload& previous, IndexPair transform);

}
