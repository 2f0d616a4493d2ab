// Follows what changes its shape, or slides its texture, under one matrix.
#pragma once

#include "renderer/match/drawn_parts.h"

namespace Vantor {

// The vertices that one matrix moves.
struct VertexRange {
    std::size_t first, count;

    VertexRange(const Workload& workload, u32 transform) : first(workload.worldFirstVertices[transform])
    {
        const bool isLast = transform + 1 == workload.worldFirstVertices.size();
        count = (isLast ? workload.positions.size() : workload.worldFirstVertices[transform + 1]) - first;
    }
    auto of(auto& list) const { return std::span(list).subspan(first, count); }
};

// Writes the velocities of the vertices that a matrix moves, as far as its group wants them.
void matchVertices(Workload& workload, const Workload& previous, IndexPair transform);

}
