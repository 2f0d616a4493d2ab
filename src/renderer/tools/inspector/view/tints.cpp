/*
 * Sets the highlightColor of draw calls. tintDrawCalls gives every call of the workload a colour,
 * or 0 when neither choice of the state applies, so it has to run before the tint functions, which
 * overwrite just the calls that they select.
 */
#include "renderer/tools/inspector/view/tints.h"

#include "renderer/record/maths.h"

namespace Vantor {

// Packed as red, green, blue, alpha from the top byte down: 0x40BF4080 has its most in green, and
// an alpha of about a half.
constexpr u32 green_tint = 0x40BF4080, blue_tint = 0x4040BF80, red_tint = 0xBF404080, grey_tint = 0x40404080;

static u32 tintOfSamplers(const Workload& workload, const DrawCall& call)
{
    const auto tiles = std::span(workload.rdpTiles).subspan(call.firstTile, call.tileCount);
    const auto native = std::ranges::count_if(tiles, [](const RDPTile& tile) { return tile.nativeSampler != 0; });
    // Without tiles both counts below would be 0 and equal, and the call would pass for a native
    // one.
    if (tiles.empty()) return grey_tint;
    // Of two tiles, two native ones give green, one gives blue and none gives red.
    return native == std::ssize(tiles) ? green_tint : native ? blue_tint : red_tint;
}

// The same in every frame: reddish for those that a list has marked, bluish for those that are found by their looks.
static u32 tintOfGroup(const Workload& workload, const DrawCall& call)
{
    const u32 id = workload.groupOfWorld(call.minWorldIndex).matrixId;
    if (id == TransformGroup::no_id) return grey_tint;
    const bool isFound = id == TransformGroup::automatic;
    // Groups found by their looks share one id, so the world index seeds their colour and keeps
    // them apart.
    u32 random = isFound ? call.minWorldIndex : id;
    const f32 first = randomFloat(random), second = randomFloat(random);
    return colorToRGBA8(isFound ? Float4{0, 0.25f * second, 0.25f + 0.75f * first, 0.5f}
                                : Float4{0.25f + 0.75f * second, 0.25f * first, 0, 0.5f});
}

void tintDrawCalls(Workload& workload, const DebuggerState& state)
{
    for (FramebufferPair& pair : workload.framebufferPairs)
        for (Projection& projection : pair.projections)
            for (DrawCall& call : projection.drawCalls)
                call.highlightColor = state.showsNativeSamplers ? tintOfSamplers(workload, call)
                                      : state.showsTransformGroups && projection.usesIndexedVertices()
                                          ? tintOfGroup(workload, call)
                                          : 0;
}

void tint(Projection& projection, u32 color)
{
    for (DrawCall& call : projection.drawCalls) call.highlightColor = color;
}

void tint(FramebufferPair& pair, u32 color)
{
    for (Projection& projection : pair.projections) tint(projection, color);
}

// With unsigned indices one comparison tests both ends: for firstCall 10 and callCount 3, call 12
// gives 2 and is in, while call 9 wraps to a huge number and stays out.
void tint(Workload& workload, const CallRange& range, u32 color)
{
    for (FramebufferPair& pair : workload.framebufferPairs)
        for (Projection& projection : pair.projections)
            for (DrawCall& call : projection.drawCalls)
                if (call.callIndex - range.firstCall < range.callCount) call.highlightColor = color;
}

}
