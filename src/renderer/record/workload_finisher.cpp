#include "renderer/record/workload_finisher.h"

#include "renderer/record/maths.h"
#include "renderer/record/order/last_draws.h"
#include "renderer/record/order/see_through.h"
#include "renderer/record/order/wide_frames.h"
#include "renderer/record/rdp/blender_analysis.h"
#include "renderer/record/rdp/combiner.h"
#include "renderer/record/textures/texels.h"

#include <bit>
#include <utility>

namespace Vantor {

// A texture that fits is decoded once. Only what the draw can reach counts, which is known now.
void WorkloadFinisher::checkTile(u32 number)
{
    DrawCallTile& tile = workload.drawCallTiles[number];
    if (!tile.used) return;
    const TileDescriptor& descriptor = tile.descriptor;
    const auto warn = [&](const char* what) {
        if (!settings.developerMode) return;
        workload.warnings.push_back({Warning::Tile, "Texture tile #" + std::to_string(number) + ": The tile " + what, number});
    };
    if (descriptor.s().clamps() && descriptor.uls > descriptor.lrs)
        warn("uses horizontal clamp, but the left coordinate is a higher value than the right coordinate. "
             "Only one column of pixels can be used.");
    if (descriptor.t().clamps() && descriptor.ult > descriptor.lrt)
        warn("uses vertical clamp, but the top coordinate is a higher value than the bottom coordinate. "
             "Only one row of pixels can be used.");

    if (!tile.usesTileCopy && !tile.rawTmem) return;
    const s32 width = descriptor.s().reachableSize(tile.minS, tile.maxS);
    const s32 height = descriptor.t().reachableSize(tile.minT, tile.maxT);
    if (tile.usesTileCopy && width <= s32(tile.copy.width) && height <= s32(tile.copy.height)) {
        tile.rawTmem = false;
        return;
    }
    if (std::exchange(tile.usesTileCopy, false)) tile.hash = 0;

    constexpr u32 trusted_size = 4096;
    if (tile.rawTmem && (tile.sampleWidth > trusted_size || tile.sampleHeight > trusted_size)) {
        tile.sampleWidth = u16(std::clamp(width, 1, 0xFFFF));
        tile.sampleHeight = u16(std::clamp(height, 1, 0xFFFF));
        tile.rawTmem = descriptor.tmemBytes(tile.sampleWidth, tile.sampleHeight) > descriptor.tmemSize(tile.tlut);
    }
    if (tile.rawTmem)
        warn("can sample more bytes than what TMEM can hold due to using a big mask or big clamp coordinates. "
             "Unable to provide a fast path for texture sampling.");
}

// Which textures' numbers the shader is given as constants.
static u32 tileFlags(const Workload& workload, const DrawCall& call)
{
    if (call.tileCount == 0) return 0;
    const std::span tiles(&workload.rdpTiles[call.firstTile], call.tileCount);
    const bool lod = call.otherMode.hasTextureLod() && tiles.size() > 1;
    const auto differs = [&](const RDPTile& tile) {
        return tile.cms != tiles[0].cms || tile.cmt != tiles[0].cmt || tile.fmt != tiles[0].fmt || tile.siz != tiles[0].siz;
    };
    if (lod && std::any_of(tiles.begin(), tiles.end(), differs)) return renderDynamicTiles;
    const RDPTile& first = tiles[0];
    const RDPTile& second = lod || tiles.size() == 1 ? first : tiles[1];
    return u32(first.cms) << renderTile0AddressS | u32(first.cmt) << renderTile0AddressT |
           u32(second.cms) << renderTile1AddressS | u32(second.cmt) << renderTile1AddressT |
           first.nativeSampler << renderTile0NativeSampler | second.nativeSampler << renderTile1NativeSampler;
}

static u32 renderFlags(const Workload& workload, const Projection& projection, const DrawCall& call,
                       const RecordSettings& settings)
{
    const bool indexed = projection.usesIndexedVertices(), rectangle = projection.type == Projection::Rectangle;
    const DrawFlags::Linear linear = call.drawFlags.linear;
    const bool forcesLinear = linear == DrawFlags::Always || (linear == DrawFlags::WhenFiltered && call.otherMode.isBilinear());
    const bool upscales = settings.upscale2D == RecordSettings::Upscale2D::All || call.drawFlags.upscales ||
                          (settings.upscale2D == RecordSettings::Upscale2D::ScaledOnly && !call.isUnitScaleRect());
    const bool oneCycle = call.otherMode.cycle() == Cycle::One;

    u32 flags = tileFlags(workload, call) | settings.sampleCountShift << renderSampleCountShift;
    const auto set = [&](u32 flag, bool on) { flags |= on ? flag : 0; };
    set(renderRect, rectangle);
    set(renderNoNearClipping, !indexed || call.noNearClipping);
    set(renderCulling, indexed && call.geometryMode & call.cullBothMask);
    set(renderSmoothShading, !indexed || call.geometryMode & call.shadingSmoothMask);
    set(renderLinearFiltering, forcesLinear || !settings.threePointFiltering);
    set(renderUsesTexel0, combinerUsesTexel(call.combine, call.otherMode, 0, oneCycle));
    set(renderUsesTexel1, combinerUsesTexel(call.combine, call.otherMode, 1, oneCycle));
    set(renderUpscale, !rectangle || upscales);
    set(renderScaleLod, call.otherMode.hasTextureLod() && (settings.enhancement.textureScaleLod || call.drawFlags.scalesLod));
    set(renderHighPrecisionColor, settings.highPrecisionColor);
    return flags;
}

// Writes the records that the call's shader reads.
void WorkloadFinisher::finishDrawCall(const FramebufferPair& pair, const Projection& projection, const DrawCall& call)
{
    constexpr u32 alpha_compare = 0x3003, compares_coverage = 0x2001;
    u32 flags = renderFlags(workload, projection, call, settings);
    if (settings.developerMode && !analyzeBlender(call.otherMode).isFast())
        workload.warnings.push_back({Warning::Blender,
                                     "Unable to provide a fast rendering path for blender with non-standard behavior. "
                                     "The render mode might not be intentional.",
                                     call.callIndex});
    for (const DrawCallTile& tile : std::span(workload.drawCallTiles).subspan(call.firstTile, call.tileCount))
        if (tile.rawTmem) flags |= renderRawTmem;

    workload.renderParams.push_back({call.combine.w0, call.combine.w1, call.otherMode.low, call.otherMode.high, flags});
    workload.rdpParams.push_back(call.colors);
    if ((call.otherMode.low & alpha_compare) == compares_coverage) workload.rdpParams.back().blendColor[3] = 0;
    if (call.otherMode.cycle() != Cycle::Fill) return;
    // This one knows neither depth nor blending. The shader finds its colour where the others have the primitive's.
    workload.renderParams.back().omL = 0;
    workload.rdpParams.back().primColor = decodeFillColor(call.fillColor, pair.colorImage.siz);
}

// A vertex test holds up to its end, or to that of its framebuffer pair.
static void findTestedIndices(Workload& workload)
{
    for (FramebufferPair& pair : workload.framebufferPairs) {
        DrawCall* test = nullptr;
        for (Projection& projection : pair.projections)
            for (DrawCall& call : projection.drawCalls) {
                const u32 count = projection.usesIndexedVertices() ? 3 * call.triangleCount : 0;
                if (call.vertexTestMode != VertexTest::None) {
                    test = call.vertexTestMode == VertexTest::Begin ? &call : nullptr;
                } else if (test) {
                    test->testedIndexCount += count;
                    workload.testZIndexCount += count;
                }
            }
    }
}

void WorkloadFinisher::finishDrawCalls()
{
    for (u32 i = 0; i < workload.drawCallTiles.size(); ++i) checkTile(i);
    u32 nextFace = 0, nextVertex = 0;
    for (FramebufferPair& pair : workload.framebufferPairs)
        for (Projection& projection : pair.projections)
            for (DrawCall& call : projection.drawCalls) {
                u32& next = projection.usesIndexedVertices() ? nextFace : nextVertex;
                (projection.usesIndexedVertices() ? call.firstFaceIndex : call.firstRdpTriVertex) = next;
                next += 3 * call.triangleCount;
                finishDrawCall(pair, projection, call);
                for (const DrawCallTile& tile : std::span(workload.drawCallTiles).subspan(call.firstTile, call.tileCount))
                    pair.needsSync |= tile.readsFramebuffer && !tile.usesTileCopy;
            }
    findTestedIndices(workload);
    if (settings.enhancement.seeThroughSortDepth) sortSeeThrough(workload, settings.enhancement.seeThroughSortDepth);
    if (workload.notes.lastPixels) drawLast(workload, workload.notes.lastPixels);
    arrangeForWideWindow(workload);
}

void WorkloadFinisher::loadTexture(const Rdram& rdram, const LoadOperation& load)
{
    const u32 id = loadIds.try_emplace(load.key(), u32(loadIds.size()) + 1).first->second;
    tmem.load(rdram, load, id);
}

void WorkloadFinisher::resetTextureLoads()
{
    loadIds.clear();
    tmem.forgetLoads();
    textures.forgetLoads();
}

// When the game may read what it draws, each pair is in memory before textures are loaded from there.
void WorkloadFinisher::finishTextures(const Rdram& rdram, bool inPlace)
{
    resetTextureLoads();
    u32 nextLoad = 0, nextTile = 0;
    for (u32 i = 0; i < workload.framebufferPairs.size(); ++i) {
        FramebufferPair& pair = workload.framebufferPairs[i];
        if (inPlace) {
            if (!settings.emulator.copyWithGpu) pair.needsSync = i > 0;
            if (pair.needsSync) {
                sink.drawInPlace(workload, i);
                resetTextureLoads();
            }
        }
        processTextureLoads(rdram, pair, nextLoad, nextTile);
    }
    if (inPlace) sink.drawInPlace(workload, u32(workload.framebufferPairs.size()));
    for (; nextLoad < workload.loadOperations.size(); ++nextLoad) loadTexture(rdram, workload.loadOperations[nextLoad]);
}

void WorkloadFinisher::processTextureLoads(const Rdram& rdram, FramebufferPair& pair, u32& nextLoad, u32& nextTile)
{
    std::vector<const DrawCall*> calls;
    for (const Projection& projection : pair.projections) {
        calls.clear();
        for (const DrawCall& call : projection.drawCalls) calls.push_back(&call);
        // See-through draws may have changed places since.
        std::sort(calls.begin(), calls.end(), [](auto* a, auto* b) { return a->callIndex < b->callIndex; });
        for (const DrawCall* const call : calls) {
            for (; call->loadCount && nextLoad < call->firstLoad + call->loadCount; ++nextLoad)
                loadTexture(rdram, workload.loadOperations[nextLoad]);
            for (; call->tileCount && nextTile < call->firstTile + call->tileCount; ++nextTile)
                if (workload.drawCallTiles[nextTile].used) resolveTile(rdram, pair, *call, workload.drawCallTiles[nextTile]);
        }
    }
}

void WorkloadFinisher::resolveTile(const Rdram& rdram, FramebufferPair& pair, const DrawCall& call, DrawCallTile& tile)
{
    if (tile.usesTileCopy) {
        if (tile.reinterpret) reinterpret(pair, call, tile);
        return;
    }
    if (tile.hash) {
        textures.useHashedTexture(tile.hash, tile.sampleWidth, tile.sampleHeight);
        return;
    }
    tile.hash = tile.rawTmem ? textures.useTMEMRange(tmem, 0, Tmem::size, tile.sampleWidth, tile.sampleHeight)
                             : textures.useTileTexture(tmem, tile.descriptor, tile.sampleWidth, tile.sampleHeight, tile.tlut);
    textureDump.write(tile.hash, tmem, rdram, tile.descriptor, tile.sampleWidth, tile.sampleHeight, tile.tlut);
    if (workload.notes.wantedImages && !tile.rawTmem) noteWantedTexture(tile);
}

void WorkloadFinisher::noteWantedTexture(const DrawCallTile& tile)
{
    const TileDescriptor& descriptor = tile.descriptor;
    const LoadOperation& load = tmem.lastLoadAt(descriptor.tmem);
    const u32 address = load.source().start;
    const u32 stride =
        load.type == LoadOperation::Tile ? load.image.rowBytes() : descriptor.line * (descriptor.isRGBA32() ? 16u : 8u);
    const WantedImages& images = *workload.notes.wantedImages;
    // An image seems larger to a texture of another format, so the last one before the texture counts.
    const WantedImage* image = nullptr;
    for (const WantedImage& other : images) {
        const u32 bytes = other.bytes ? other.bytes : (other.width * other.height << descriptor.siz) / 2;
        const bool holdsTexture = address >= other.address && address - other.address < bytes;
        if (holdsTexture && (!image || other.address > image->address)) image = &other;
    }
    if (!image || stride == 0 || descriptor.line == 0 || !sink.wantsTexture(tile.hash, image->address)) return;

    const u32 offset = address - image->address;
    SeenTexture seen{.hash = tile.hash,
                     .image = std::size_t(image - images.data()),
                     .left = offset % stride * 2 >> descriptor.siz,
                     .top = offset / stride,
                     .width = tile.sampleWidth,
                     .height = tile.sampleHeight};
    const auto isThere = [&](const SeenTexture& other) { return other.hash == seen.hash && other.isAt(seen); };
    if (std::ranges::any_of(workload.seenTextures, isThere)) return;
    seen.texels = decodeTexels(tmem.bytes(), descriptor, seen.width, seen.height, tile.tlut);
    workload.seenTextures.push_back(std::move(seen));
}

// The game reads a framebuffer's bytes as another format.
void WorkloadFinisher::reinterpret(FramebufferPair& pair, const DrawCall& call, DrawCallTile& tile)
{
    const TileDescriptor& descriptor = tile.descriptor;
    Reinterpretation operation{.sourceId = tile.hash,
                               .sourceSiz = tile.copy.siz,
                               .sourceFmt = tile.copy.fmt,
                               .siz = descriptor.siz,
                               .fmt = descriptor.fmt,
                               .tlut = tile.tlut};

    // A rectangle may skip the bytes between those it wants. Then the copy has only these.
    const u32 step = u32(std::abs(call.dsdx)) / 1024, left = descriptor.uls / 4;
    if (tile.copy.siz > descriptor.siz && call.dsdx > 0 && call.dsdx % 1024 == 0 && step > 1 && std::has_single_bit(step) &&
        descriptor.uls % 4 == 0) {
        operation.texelMask[0] = 0 - step;
        operation.texelShift[0] = left % step;
        if (settings.enhancement.reinterpretationFixUls && 1u << (tile.copy.siz - descriptor.siz) >= left)
            operation.scalesLeft = false;
    }
    if (tile.tlut) {
        const PaletteArea palette(descriptor);
        operation.paletteHash = textures.useTMEMRange(tmem, palette.start, palette.size, 0, 0);
    }

    u64& id = framebuffers.reinterpretation(operation.key());
    if (!id) {
        id = operation.id = framebuffers.acquireTileCopyId(tile.copy.width, tile.copy.height);
        if (id) pair.startOperations.push_back(operation);
    }
    tile.hash = id;
}

}
