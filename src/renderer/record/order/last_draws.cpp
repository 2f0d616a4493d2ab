/*
 * Moves the draw calls that show a given picture to the end of their projection. A call is
 * recognised by tracing the texture memory of its first tile back to the address it was loaded
 * from.
 */
#include "renderer/record/order/last_draws.h"

#include <algorithm>
#include <functional>

namespace Vantor {

// Its texture is what was last loaded to that place.
static bool shows(const DrawCall& call, const Workload& workload, u32 pixels)
{
    if (call.tileCount == 0) return false;
    const u16 place = workload.drawCallTiles[call.firstTile].descriptor.tmem;
    // The search goes back beyond the call's own loads, since a texture may still be there from an
    // earlier call. The newest load to that place decides, whatever its address.
    for (u32 i = call.firstLoad + call.loadCount; i-- > 0;) {
        const LoadOperation& load = workload.loadOperations[i];
        if (load.type != LoadOperation::Palette && load.tile.tmem == place) return load.source().start == pixels;
    }
    return false;
}

void drawLast(Workload& workload, u32 pixels)
{
    const auto isLast = [&](const DrawCall& call) { return shows(call, workload, pixels); };
    const auto testsVertices = [](const DrawCall& call) { return call.vertexTestMode != VertexTest::None; };
    for (FramebufferPair& pair : workload.framebufferPairs)
        for (Projection& projection : pair.projections) {
            std::vector<DrawCall>& calls = projection.drawCalls;
            // Calls with vertex tests depend on their order, so such a projection is left as it
            // is.
            if (projection.type != Projection::Perspective || std::ranges::any_of(calls, testsVertices)) continue;
            std::stable_partition(calls.begin(), calls.end(), std::not_fn(isLast));
        }
}

}
