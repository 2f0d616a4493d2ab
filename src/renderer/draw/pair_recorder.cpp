#include "renderer/draw/pair_recorder.h"

#include "renderer/record/maths.h"

namespace Vantor {

using rhi::TextureLayout;

PairRecorder::PairRecorder(rhi::RenderCommandList& list, const DrawSources& sources, const FramebufferPair& pair,
                           const DrawTargets& targets)
    : list(list),
      sources(sources),
      pair(pair),
      targets(targets),
      placer(sources.workload, pair, targets.picture, sources.settings.consoleAspect, sources.settings.targetAspect)
{}

void PairRecorder::record(uint32_t callLimit)
{
    if (targets.color) list.barrier(*targets.color->texture(), TextureLayout::ColorWrite, rhi::Graphics);
    readsDepth = true;
    setDepthAccess(false);
    list.setViewport({0, 0, targets.picture.scaledWidth(), float(targets.picture.height)});
    for (const Projection& projection : pair.projections) {
        if (projection.scissor.isEmpty()) continue;
        placer.beginProjection(projection);
        for (const DrawCall& call : projection.drawCalls) {
            if (callLimit-- == 0) return;
            record(projection, call);
        }
    }
}

// Shaders may only read the depth while nothing writes it.
void PairRecorder::setDepthAccess(bool reads)
{
    if (readsDepth == reads) return;
    readsDepth = reads;
    hasSets = false;
    rhi::RenderTexture* const depth = targets.depth.texture();
    list.barrier(*depth, reads ? TextureLayout::DepthRead : TextureLayout::DepthWrite, rhi::Graphics | rhi::Compute);
    list.setFramebuffer({targets.color ? targets.color->texture() : nullptr, depth, reads});
}

void PairRecorder::bind(const rhi::RenderPipeline& next)
{
    if (pipeline != &next) list.setPipeline(next);
    pipeline = &next;
    if (std::exchange(hasSets, true)) return;
    list.setDescriptorSet(0, *sources.buffers.common);
    list.setDescriptorSet(2, *sources.buffers.tmem);
    list.setDescriptorSet(3, readsDepth ? targets.readSet : targets.writeSet);
}

void PairRecorder::record(const Projection& projection, const DrawCall& call)
{
    if (call.vertexTestMode == VertexTest::Begin) testVertex(call);
    else if (call.vertexTestMode == VertexTest::End) isTested = false;
    else if (call.otherMode.cycle() == Cycle::Fill) clear(call);
    else if (targets.color) draw(projection, call);
}

void PairRecorder::clear(const DrawCall& call)
{
    const rhi::Rect area = placer.placeClear(call);
    if (!targets.color) {
        list.clearDepth(decodeDepth16(u16(call.fillColor)), {&area, 1});
        return;
    }
    const Float4 color = call.highlightColor             ? colorFromRGBA8(call.highlightColor)
                         : pair.colorImage.siz == Bits32 ? colorFromRGBA8(call.fillColor)
                                                         : colorFromRGBA5551(u16(call.fillColor));
    list.clearColor({color[0], color[1], color[2], color[3]}, {&area, 1});
}

// The triangles up to the end of the test are drawn from a copy of their indices, which collapses when the vertex is hidden.
void PairRecorder::testVertex(const DrawCall& call)
{
    uint32_t count = 0;
    bool isInside = false;
    for (const Projection& projection : pair.projections) {
        if (!projection.usesIndexedVertices()) continue;
        for (const DrawCall& other : projection.drawCalls) {
            if (&other == &call) isInside = true;
            else if (other.vertexTestMode != VertexTest::None) isInside = false;
            else if (isInside) count += 3 * other.triangleCount;
        }
    }
    isTested = true;
    if (count == 0) return;

    setDepthAccess(true);
    rhi::RenderBuffer& result = sources.buffers.tested();
    const ShaderLibrary& library = sources.library;
    list.barrier(result, rhi::BufferAccess::Write, rhi::Compute);
    list.setPipeline(targets.depth.sampleCount() > 1 ? *library.rspVertexTestZMS : *library.rspVertexTestZ);
    list.setDescriptorSet(0, *sources.buffers.vertexTest);
    list.setDescriptorSet(1, targets.readSet);
    list.setPushConstants(
        RSPVertexTestZCB{targets.picture.scale, call.vertexTestIndex, call.firstFaceIndex + 3, testedIndices, count});
    list.dispatch(1);
    list.barrier(result, rhi::BufferAccess::Read, rhi::Graphics);
    pipeline = nullptr;
}

void PairRecorder::draw(const Projection& projection, const DrawCall& call)
{
    const bool isIndexed = projection.usesIndexedVertices(), isTestedCall = isIndexed && isTested;
    const uint32_t count = 3 * call.triangleCount, firstIndex = isTestedCall ? testedIndices : call.firstFaceIndex;
    if (isTestedCall) testedIndices += count;

    const Workload& workload = sources.workload;
    const auto samplesCopy = [&] {
        const auto tile = workload.drawCallTiles.begin() + call.firstTile;
        return std::any_of(tile, tile + call.tileCount, [](const DrawCallTile& each) { return each.usesTileCopy; });
    };
    const Placement placement = placer.place(call, samplesCopy());
    const rhi::Rect& scissor = placement.scissor;
    const RenderParams& state = workload.renderParams[call.callIndex];
    const rhi::RenderPipeline* const shader =
        sources.settings.generalShaderOnly ? sources.shaders.findGeneral(state) : sources.shaders.find(state);
    const rhi::RenderDescriptorSet* const textures = sources.textures.findSet(workload, call);
    if (scissor.left >= scissor.right || scissor.top >= scissor.bottom || !shader || !textures) return;

    if (call.otherMode.isDecal()) setDepthAccess(true);
    else if (call.otherMode.updatesDepth()) setDepthAccess(false);
    bind(*shader);
    if (std::exchange(tileSet, textures) != textures) list.setDescriptorSet(1, *textures);
    const Vertices kind = isTestedCall ? Vertices::Tested : isIndexed ? Vertices::Indexed : Vertices::Rasterised;
    if (std::exchange(vertices, kind) != kind) sources.buffers.bindVertices(list, kind);
    const auto [width, height] = rhi::RenderFramebuffer{targets.color->texture(), targets.depth.texture()}.size();
    list.setScissor(
        {scissor.left, scissor.top, std::min(scissor.right, int32_t(width)), std::min(scissor.bottom, int32_t(height))});

    const auto drawWith = [&](const rhi::RenderPipeline& next) {
        bind(next);
        list.setPushConstants(RasterParams{call.callIndex, 0, 0, 0, placement.screenScale, placement.screenOffset});
        if (isIndexed) list.drawIndexed(count, firstIndex);
        else list.draw(count, call.firstRdpTriVertex);
    };
    drawWith(*shader);

    constexpr u32 noise = 2;
    const bool hasNoise = projection.type == Projection::Rectangle && call.otherMode.colorDither() == noise &&
                          !call.otherMode.comparesDepth() && !call.otherMode.updatesDepth();
    if (!sources.settings.postBlendNoise || !hasNoise) return;
    if (sources.settings.postBlendNoiseNegative) {
        drawWith(*sources.shaders.ditherNoiseSubtractOnly);
    } else {
        drawWith(*sources.shaders.ditherNoiseAdd);
        drawWith(*sources.shaders.ditherNoiseSubtract);
    }
}

}
