/*
 * Turns the draw calls of one framebuffer pair into GPU commands, in the order the workload holds
 * them. The public record walks the projections and passes each call on to a vertex test, a clear
 * or a draw. These share a record of what is bound, which saves repeated binds, and the depth
 * buffer, which switches between being written and being read. A vertex test also leaves behind a
 * range of indices, by which later draws find out whether they must use the tested copies.
 */
#include "renderer/draw/pair_recorder.h"

#include "renderer/record/maths.h"

namespace Vantor {

using rhi::TextureLayout;

// The list, sources, pair and targets are kept as references, so they must outlive the recorder.
PairRecorder::PairRecorder(rhi::RenderCommandList& list, const DrawSources& sources, const FramebufferPair& pair,
                           const DrawTargets& targets)
    : list(list),
      sources(sources),
      pair(pair),
      targets(targets),
      placer(sources.workload, pair, targets.picture, sources.settings.consoleAspect)
{}

void PairRecorder::record(u32 callLimit)
{
    if (targets.color) list.barrier(*targets.color->texture(), TextureLayout::ColorWrite, rhi::Graphics);
    // Claiming the opposite state first keeps setDepthAccess from returning early, so the first
    // barrier and framebuffer are really recorded.
    readsDepth = true;
    setDepthAccess(false);
    list.setViewport({0, 0, targets.picture.scaledWidth(), float(targets.picture.height)});
    for (const Projection& projection : pair.projections) {
        if (projection.scissor.isEmpty()) continue;
        placer.beginProjection(projection);
        for (const DrawCall& call : projection.drawCalls) {
            // Each call uses up one of the limit, vertex tests and clears too, but projections
            // with an empty scissor use none. With a limit of 2, the third call finds 0 and ends
            // the whole pair.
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
    // The framebuffer set depends on the access, so bind must set it again.
    hasSets = false;
    rhi::RenderTexture* const depth = targets.depth.texture();
    // Compute is included because the vertex test reads the depth in a compute shader.
    list.barrier(*depth, reads ? TextureLayout::DepthRead : TextureLayout::DepthWrite, rhi::Graphics | rhi::Compute);
    list.setFramebuffer({targets.color ? targets.color->texture() : nullptr, depth, reads});
}

void PairRecorder::bind(const rhi::RenderPipeline& next)
{
    // Pipelines are compared by address. The sets stay bound across pipelines, so they are
    // recorded once and then again only after a change of depth access.
    if (pipeline != &next) list.setPipeline(next);
    pipeline = &next;
    if (std::exchange(hasSets, true)) return;
    list.setDescriptorSet(commonSetIndex, *sources.buffers.common);
    list.setDescriptorSet(tmemSetIndex, *sources.buffers.tmem);
    list.setDescriptorSet(framebufferSetIndex, readsDepth ? targets.readSet : targets.writeSet);
}

void PairRecorder::record(const Projection& projection, const DrawCall& call)
{
    // The end needs no work, since the beginning already tells how many indices are tested.
    // Without a colour target, only tests and clears get through.
    if (call.vertexTestMode == VertexTest::End) return;
    if (call.vertexTestMode == VertexTest::Begin) testVertex(call);
    else if (call.isClear()) clear(call);
    else if (targets.color) draw(projection, call);
}

void PairRecorder::clear(const DrawCall& call)
{
    const rhi::Rect area = placer.placeClear(call);
    if (!targets.color) {
        // Here the fill colour is a depth, of which the low 16 bits count: 0xFFFCFFFC gives
        // 0xFFFC.
        list.clearDepth(decodeDepth16(u16(call.fillColor)), {&area, 1});
        return;
    }
    // A highlight of zero means none, and then the size of the colour image's pixels decides how
    // the fill colour is read.
    const Float4 color =
        call.highlightColor ? colorFromRGBA8(call.highlightColor) : decodeFillColor(call.fillColor, pair.colorImage.siz);
    list.clearColor({color[0], color[1], color[2], color[3]}, {&area, 1});
}

// The triangles up to the end of the test are drawn from a copy of their indices, which collapses when the vertex is hidden.
void PairRecorder::testVertex(const DrawCall& call)
{
    // Copies of successive tests lie one behind the other. If the first test has index 30 and
    // count 12, it covers 33 to 44 with copies from 0, and the next test's copies start at 12.
    // This must come before the old range is overwritten.
    copiesBegin += testedEnd - testedBegin;
    const u32 count = call.testedIndexCount;
    testedBegin = call.firstFaceIndex + 3;
    testedEnd = testedBegin + count;
    // The range is now empty, so no later draw takes itself for a tested one.
    if (count == 0) return;

    setDepthAccess(true);
    const PixelMap map(targets.picture, placer.place(call, false));
    rhi::RenderBuffer& result = sources.buffers.tested();
    const ShaderLibrary& library = sources.library;
    list.barrier(result, rhi::BufferAccess::Write, rhi::Compute);
    list.setPipeline(targets.depth.sampleCount() > 1 ? *library.rspVertexTestZMS : *library.rspVertexTestZ);
    list.setDescriptorSet(0, *sources.buffers.vertexTest);
    list.setDescriptorSet(1, targets.readSet);
    list.setPushConstants(RSPVertexTestZCB{map.scale, map.offset, call.vertexTestIndex, testedBegin, copiesBegin, count});
    list.dispatch(1);
    // The draws that follow fetch their indices from this buffer, so the shader's writes must be
    // finished first.
    list.barrier(result, rhi::BufferAccess::Read, rhi::Graphics);
    // A compute pipeline was set behind bind's back, so the next draw must set its own again.
    pipeline = nullptr;
}

void PairRecorder::draw(const Projection& projection, const DrawCall& call)
{
    const u32 count = 3 * call.triangleCount;
    Triangles triangles{Vertices::Rasterised, call.firstRdpTriVertex, count};
    if (projection.usesIndexedVertices()) {
        const bool isTested = call.firstFaceIndex >= testedBegin && call.firstFaceIndex < testedEnd;
        triangles = {Vertices::Indexed, call.firstFaceIndex, count};
        // The offset within the tested range carries over to the copies: with a range from 33 and
        // copies from 0, a call at 36 reads from 3.
        if (isTested) triangles = {Vertices::Tested, copiesBegin + call.firstFaceIndex - testedBegin, count};
    }

    const Workload& workload = sources.workload;
    const RenderParams& state = workload.renderParams[call.callIndex];
    const rhi::RenderPipeline* const shader =
        sources.settings.generalShaderOnly ? sources.shaders.findGeneral(state) : sources.shaders.find(state);
    const rhi::RenderDescriptorSet* const textures = sources.textures.findSet(workload, call);
    const std::span tiles(workload.drawCallTiles.begin() + call.firstTile, call.tileCount);
    const Placement placement = placer.place(call, std::ranges::any_of(tiles, &DrawCallTile::usesTileCopy));
    const rhi::Rect& scissor = placement.scissor;
    // Leaving here, before anything is bound, keeps the record of bound state true.
    if (scissor.left >= scissor.right || scissor.top >= scissor.bottom || !shader || !textures) return;

    // Decals come first, even if their mode also updates depth, because their shader reads it. A
    // call that does neither keeps the present access, which saves a barrier.
    if (call.otherMode.isDecal()) setDepthAccess(true);
    else if (call.otherMode.updatesDepth()) setDepthAccess(false);
    bind(*shader);
    if (std::exchange(tileSet, textures) != textures) list.setDescriptorSet(tileSetIndex, *textures);
    if (std::exchange(vertices, triangles.vertices) != triangles.vertices) sources.buffers.bindVertices(list, vertices);
    // The scissor may reach past the target, so its far edges are cut to the target's size.
    list.setScissor({scissor.left, scissor.top, std::min(scissor.right, s32(targets.color->width())),
                     std::min(scissor.bottom, s32(targets.color->height()))});
    draw(*shader, call, placement, triangles);
    if (projection.type == Projection::Rectangle) addNoise(call, placement, triangles);
}

void PairRecorder::draw(const rhi::RenderPipeline& shader, const DrawCall& call, const Placement& placement,
                        const Triangles& triangles)
{
    // For the call itself this changes nothing, but the noise passes come here with other
    // pipelines.
    bind(shader);
    list.setPushConstants(RasterParams{call.callIndex, placement.rectLeft, placement.pixelWidth, 0, placement.screenScale,
                                       placement.screenOffset});
    if (triangles.vertices == Vertices::Rasterised) list.draw(triangles.count, triangles.first);
    else list.drawIndexed(triangles.count, triangles.first);
}

void PairRecorder::addNoise(const DrawCall& call, const Placement& placement, const Triangles& triangles)
{
    constexpr u32 noise = 2;
    const OtherMode& mode = call.otherMode;
    // Only calls with noise dither that leave depth alone get the extra passes, which draw the
    // same triangles again over the finished result.
    if (!sources.settings.postBlendNoise || mode.colorDither() != noise || mode.comparesDepth() || mode.updatesDepth()) return;
    const RasterShaderCache& shaders = sources.shaders;
    if (sources.settings.postBlendNoiseNegative) {
        draw(*shaders.ditherNoiseSubtractOnly, call, placement, triangles);
    } else {
        draw(*shaders.ditherNoiseAdd, call, placement, triangles);
        draw(*shaders.ditherNoiseSubtract, call, placement, triangles);
    }
}

}
