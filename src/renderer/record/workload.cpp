#include "renderer/record/workload.h"

#include <cmath>

namespace Vantor {

static void forEachVertexList(auto& workload, const auto& action)
{
    action(workload.positions);
    action(workload.velocities);
    action(workload.texcoords);
    action(workload.texcoordVelocities);
    action(workload.colors);
    action(workload.viewProjIndices);
    action(workload.worldIndices);
    action(workload.fogIndices);
    action(workload.lightIndices);
    action(workload.lightCounts);
    action(workload.lookAtIndices);
    action(workload.transformedPositions);
    action(workload.screenPositions);
}

u32 Workload::copyVertex(u32 vertex)
{
    forEachVertexList(*this, [&](auto& list) {
        const auto copy = list[vertex];
        list.push_back(copy);
    });
    return u32(positions.size()) - 1;
}

// Emptying and measuring go by the same names, so a list that is emptied can't grow unseen.
static void forEachList(auto& workload, const auto& action)
{
    forEachVertexList(workload, action);
    const auto each = [&](auto&... lists) { (action(lists), ...); };
    each(workload.faceIndices, workload.modifyPositions, workload.rdpParams, workload.renderParams);
    each(workload.drawCallTiles, workload.rdpTiles, workload.rdpTriPositions, workload.rdpTriColors, workload.rdpTriTexcoords);
    each(workload.viewTransforms, workload.projTransforms, workload.viewProjTransforms, workload.viewports,
         workload.clipRatios);
    each(workload.viewportLeftOrigins, workload.viewportRightOrigins, workload.viewProjGroupIndices);
    each(workload.worldTransforms, workload.worldGroupIndices, workload.worldSegmentedAddresses);
    each(workload.worldPhysicalAddresses, workload.worldFirstVertices, workload.worldKeyMap, workload.transformGroups);
    each(workload.fogs, workload.lights, workload.lookAts, workload.loadOperations, workload.textureUploads);
    each(workload.seenTextures, workload.framebufferPairs, workload.warnings, workload.callRanges);
}

void Workload::reset(u64 newId)
{
    id = newId;
    forEachList(*this, [](auto& list) { list.clear(); });
    ramCopies.clear();
    drawCallCount = testZIndexCount = 0;
    ditherNoiseStrength = 1;
    texcoordWrap = {8092, 8092};

    viewTransforms = projTransforms = viewProjTransforms = worldTransforms = {identity};
    viewports = {{{1, 1, 1}, 0, {0, 0, 0}, 0}};
    clipRatios = {{1, 1, -1, -1}};
    transformGroups = {{}};
    viewportLeftOrigins = viewportRightOrigins = {0};
    viewProjGroupIndices = worldGroupIndices = worldSegmentedAddresses = worldPhysicalAddresses = worldFirstVertices = {0};
}

std::size_t Workload::bytes() const
{
    std::size_t sum = drawCallCount * sizeof(DrawCall);
    forEachList(*this, [&](const auto& list) { sum += list.size() * sizeof(*list.begin()); });
    return sum;
}

// Of each draw call that is lit. All its vertices have the same lights.
GameLights Workload::lightsOf(const Projection& projection) const
{
    GameLights sums;
    for (const DrawCall& call : projection.drawCalls) {
        const u32 vertex = projection.usesIndexedVertices() ? faceIndices[call.firstFaceIndex] : 0;
        const u32 count = projection.usesIndexedVertices() ? lightCounts[vertex] : 0;
        if (count) sums.add(std::span(lights).subspan(lightIndices[vertex], count));
    }
    return sums;
}

FixedRect computeViewportRect(const RSPViewport& viewport, const std::array<s16, 4>& clipRatios)
{
    const auto edge = [&](std::size_t axis, s16 ratio) {
        return guest::truncate(std::round(f64(4 * (viewport.translate[axis] - f32(ratio) * viewport.scale[axis]))));
    };
    const auto [left, right] = std::minmax({edge(0, clipRatios[0]), edge(0, clipRatios[2])});
    const auto [top, bottom] = std::minmax({edge(1, clipRatios[1]), edge(1, clipRatios[3])});
    return {left, top, right, bottom};
}

bool Workload::addFramebufferPair(const Image& colorImage, u32 depthImage)
{
    const bool isNew = framebufferPairs.empty() || !pair().isEmpty();
    if (isNew) framebufferPairs.add();
    else pair().reset();
    pair().colorImage = colorImage;
    pair().depthImage = depthImage;
    return isNew;
}

void Projection::reset()
{
    type = Unknown;
    transformsIndex = 0;
    drawCalls.clear();
    scissor = {};
    lights.clear();
}

void Projection::addDrawCall(const DrawCall& call)
{
    drawCalls.push_back(call);
    scissor.include(call.scissor.rect);
}

bool DrawCall::isUnitScaleRect() const { return std::abs(dsdx) == 1024 && std::abs(dtdy) == 1024; }

void FramebufferPair::reset()
{
    Recycled<Projection> kept = std::move(projections);
    *this = {};
    projections = std::move(kept);
    projections.clear();
}

bool FramebufferPair::isLastProjection(u32 transformsIndex, Projection::Type type) const
{
    if (projections.empty()) return false;
    const Projection& last = projections.back();
    return last.transformsIndex == transformsIndex && last.type == type;
}

void FramebufferPair::addProjection(u32 transformsIndex, Projection::Type type)
{
    Projection& projection = projections.add();
    projection.transformsIndex = transformsIndex;
    projection.type = type;
}

void FramebufferPair::addDrawCall(const DrawCall& call)
{
    projections.back().addDrawCall(call);
    ++drawCallCount;
    const bool knowsDepthAndDither = !call.otherMode.drawsWholePixels();
    readsDepth |= (knowsDepthAndDither && call.otherMode.comparesDepth()) || call.vertexTestMode == VertexTest::Begin;
    writesDepth |= knowsDepthAndDither && call.otherMode.updatesDepth();
    fillOnly &= call.isClear();
    ++ditherCounts[knowsDepthAndDither ? call.otherMode.colorDither() : 3];
}

void FramebufferPair::addArea(const FixedRect& area, const OtherMode& otherMode)
{
    drawColorArea.include(area);
    if (otherMode.updatesDepth() && !otherMode.drawsWholePixels()) drawDepthArea.include(area);
}

// A single rectangle that only mixes with the blend colour fades a picture that was already drawn.
bool FramebufferPair::lacksBlendColorFill() const
{
    constexpr u32 first_cycle = 0x0CCC0000, first_blend = 0x0C840000;
    constexpr u32 second_cycle = 0x03330000, second_blend = 0x03210000;
    if (drawCallCount != 1) return true;
    for (const Projection& projection : projections) {
        if (projection.type != Projection::Rectangle || projection.drawCalls.empty()) continue;
        const OtherMode mode = projection.drawCalls[0].otherMode;
        const int cycles = mode.drawsWholePixels() ? 0 : (mode.cycle() == Cycle::Two) + mode.forcesBlend();
        if (cycles > 0 && (mode.low & first_cycle) == first_blend) return false;
        if (cycles > 1 && (mode.low & second_cycle) == second_blend) return false;
    }
    return true;
}

}
