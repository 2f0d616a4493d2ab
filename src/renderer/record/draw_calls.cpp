// How the state of the console's processors becomes draw calls, and draw calls become framebuffer pairs.

#include "renderer/record/combiner.h"
#include "renderer/record/state.h"

#include <cmath>

namespace Vantor {

constexpr u32 cost_of_draw_call = 16;
constexpr s32 greatest_height = 16384;  // of a texture on the GPU

// Moves the pending call into the open pair and empties what is gathered per call. Texture, tiles
// and modes stay in `call`, so the next triangles go on with them. Without triangles nothing is
// reset, and the loads gathered so far wait for a call that draws.
void State::flush()
{
    if (call.triangleCount == 0) return;
    call.changes = changes;
    call.callIndex = workload.drawCallCount++;
    FramebufferPair& pair = workload.pair();
    pair.addDrawCall(call);
    pair.projections.back().lights.add(rsp.gameLights(), rsp.hasPointLights());

    // The first call of a range notes where it lies. The call is already in its lists here, so its
    // indices are the sizes less one.
    if (callRange.tag && callRange.callCount++ == 0) {
        callRange.framebufferPair = u32(workload.framebufferPairs.size()) - 1;
        callRange.projection = u32(pair.projections.size()) - 1;
        callRange.firstCall = u32(pair.projections.back().drawCalls.size()) - 1;
    }
    if (call.vertexTestMode != VertexTest::None) inVertexTest = call.vertexTestMode == VertexTest::Begin;
    else if (inVertexTest) workload.testZIndexCount += 3 * call.triangleCount;

    const Float2 &low = call.texcoords.low, &high = call.texcoords.high;
    const u32 reachedTiles = low[0] <= high[0] ? call.tileCount : 0;
    for (DrawCallTile& tile : std::span(workload.drawCallTiles).subspan(call.firstTile, reachedTiles)) {
        // Calls with unchanged state share their tiles, so the bounds grow from call to call. The
        // upper ones are rounded up first: 7.25 becomes 8.
        tile.minS = std::min(tile.minS, guest::truncate(low[0]));
        tile.minT = std::min(tile.minT, guest::truncate(low[1]));
        tile.maxS = std::max(tile.maxS, guest::truncate(std::ceil(high[0])));
        tile.maxT = std::max(tile.maxT, guest::truncate(std::ceil(high[1])));
    }

    const DrawCall empty;
    call.triangleCount = 0;
    call.texcoords = empty.texcoords;
    call.minWorldIndex = empty.minWorldIndex;
    call.maxWorldIndex = empty.maxWorldIndex;
    call.firstLoad = call.loadCount = 0;
    call.dsdx = call.dtdy = 0;
    call.minListDepth = empty.minListDepth;
    cursor.spend(cost_of_draw_call);
}

void State::setTexture(const TextureState& texture)
{
    if (call.texture == texture) return;
    flush();  // the pending call has the texture before
    call.texture = texture;
    markChanged(DrawAttribute::Texture);
}

// Geometry of one kind and with one state shares a draw call.
void State::beginGeometry(Projection::Type type, u32 transformsIndex)
{
    // The pair comes first: the projection is looked up in it, and a new pair marks a change, so
    // the code below refreshes the call.
    openFramebufferPair();
    if (!workload.pair().isLastProjection(transformsIndex, type)) {
        // flush works on the last projection, so the pending triangles must go before a new one is
        // added.
        flush();
        workload.pair().addProjection(transformsIndex, type);
    }
    // With the same state the new triangles join the pending call.
    if (!changes) return;
    flush();
    updateDrawStatus();
    changes = 0;
}

void State::updateDrawStatus()
{
    rdp.fill(call);
    rsp.fill(call);

    constexpr u32 changes_tiles =
        1u << u32(DrawAttribute::Combine) | 1u << u32(DrawAttribute::Texture) | 1u << u32(DrawAttribute::OtherMode);
    if (changes & changes_tiles) {
        const auto uses = [&](u32 texel) { return combinerUsesTexel(call.combine, call.otherMode, texel, false); };
        // With levels of detail the call takes a tile for each level. The second texture is the
        // tile after the first, so using it takes two even if the first is unused.
        call.tileCount = call.otherMode.hasTextureLod() ? call.texture.levels : uses(1) ? 2 : uses(0) ? 1 : 0;
        call.firstTile = u32(workload.rdpTiles.size());
        // Tile numbers wrap at eight: two tiles from number 7 are 7 and 0.
        for (u32 i = 0; i < call.tileCount; ++i) addTile((call.texture.tile + i) % 8);
    }

    // It has every load since the call before.
    const u32 loads = u32(workload.loadOperations.size());
    // With 5 loads taken before and 8 now, the call gets 3, from number 5. If it still has no
    // triangles when two more come, it gets 5 from number 5.
    call.loadCount += loads - loadsTaken;
    call.firstLoad = loads - call.loadCount;
    loadsTaken = loads;
}

// For the shader. Without textures all coordinates come to the tile's corner.
static RDPTile describeTile(const TileDescriptor& tile, bool on)
{
    const TileAxis s = tile.s(), t = tile.t();
    // An axis without a mask has nothing to repeat and clamps; with textures off both axes do, and
    // the end falls onto the start.
    const auto address = [&](const TileAxis& axis) { return s32(axis.mode | (axis.mask && on ? 0 : addressClamp)); };
    return {.fmt = tile.fmt,
            .siz = tile.siz,
            .stride = s32(tile.line * 8),
            .address = tile.tmem * 8,
            .palette = tile.palette,
            .masks = s.mask ? 1 << s.mask : 0,
            .maskt = t.mask ? 1 << t.mask : 0,
            .shifts = s.scale(),
            .shiftt = t.scale(),
            .uls = f32(s.start),
            .ult = f32(t.start),
            .lrs = f32(on ? s.end : s.start),
            .lrt = f32(on ? t.end : t.start),
            .cms = address(s),
            .cmt = address(t),
            .nativeSampler = 0};
}

void State::addTile(u32 number)
{
    const TileDescriptor& descriptor = rdp.tiles[number];
    // Both lists grow together, even for a tile without a line, because a call finds its entries
    // in both by the same `firstTile`.
    DrawCallTile& tile = workload.drawCallTiles.emplace_back();
    RDPTile& shaderTile = workload.rdpTiles.emplace_back();
    if (descriptor.line == 0) return;

    const TileAxis s = descriptor.s(), t = descriptor.t();
    tile.used = true;
    tile.descriptor = descriptor;
    tile.tlut = call.otherMode.tlut();
    tile.sampleWidth = s.sampleSize();
    tile.sampleHeight = t.sampleSize();
    const u32 bytes = descriptor.tmemBytes(tile.sampleWidth, tile.sampleHeight);
    tile.rawTmem = bytes > descriptor.tmemSize(tile.tlut);
    shaderTile = describeTile(descriptor, call.texture.on);

    // RGBA32 is split over the two halves of texture memory, so its words are counted within 256.
    const u32 words = descriptor.isRGBA32() ? 256 : 512;
    u32 start = descriptor.tmem % (descriptor.tmemSize(tile.tlut) / 8), end = start + bytes / 8;
    // A tile that runs past the end wraps around, so the search then goes from 0 to the end.
    if (end > words) {
        start = 0;
        end = words;
    }
    tile.copy = framebuffers.findTmemTile(descriptor, start, end, tile.tlut != NoPalette);
    tile.readsFramebuffer = tile.copy.framebufferOverlap;
    if (settings.copyWithGpu && tile.copy.width) {
        tile.usesTileCopy = true;
        tile.hash = tile.copy.copyId;
        tile.copyHash = framebuffers.tileCopyHash(tile.copy.copyId, descriptor.tmem);
        tile.reinterpret = tile.tlut || tile.copy.needsReinterpretation;
    } else {
        tile.hash = rdp.tileTextureHashes[number];
        workload.pair().needsSync |= tile.readsFramebuffer;
        // 0 stays free for no native sampler: modes 1 and 2 give 1 + 3 + 2 = 6.
        if (s.hasSampler() && t.hasSampler()) shaderTile.nativeSampler = 1 + 3 * s.samplerMode() + t.samplerMode();
    }
}

void State::openFramebufferPair()
{
    if (pairIsOpen) {
        const FramebufferPair& pair = workload.pair();
        const bool sameColor = pair.colorImage == rdp.colorImage;
        if (sameColor && pair.depthImage == rdp.depthImage) return;
        // Before the pair ends, or the pending call would miss it.
        flush();
        endFramebufferPair(sameColor ? FramebufferPair::FlushReason::DepthChanged : FramebufferPair::FlushReason::ColorChanged);
    }
    workload.addFramebufferPair(rdp.colorImage, rdp.depthImage);
    pairIsOpen = true;
    markChanged(DrawAttribute::ColorDepthImage);
}

// Notes that a framebuffer was drawn, and gives whether others had changed it since the last time.
bool State::trackFramebuffer(Framebuffer& framebuffer, u8 fmt, const FixedRect& area)
{
    const bool changed = framebuffer.takeChanges();
    if (!area.hasArea()) return changed;
    // When nothing below the first row was drawn, the rows count as wide as the drawing reached:
    // 64 pixels instead of 320.
    const u32 width = area.bottom(1) > 1 ? framebuffer.width : std::min(framebuffer.width, u32(area.right(1)));
    const u32 bytes = framebuffer.widthBytes(width) * framebuffer.height;
    framebuffer.ramBytes = std::max(framebuffer.ramBytes, bytes);
    // What was drawn over no longer counts as the processor's; the minimum keeps the unsigned
    // count from going below zero.
    framebuffer.cpuModifiedBytes -= std::min(framebuffer.cpuModifiedBytes, bytes);
    framebuffer.lastWriteFmt = fmt;
    framebuffer.lastWriteOperationId = framebuffers.nextOperationId();
    framebuffers.markOverlapping(framebuffer, framebuffer.addressStart, u64(framebuffer.addressStart) + bytes);
    return changed;
}

void State::endFramebufferPair(FramebufferPair::FlushReason reason)
{
    if (!std::exchange(pairIsOpen, false)) return;
    FramebufferPair& pair = workload.pair();
    pair.flushReason = reason;
    pair.displayListAddress = displayListAddress;
    pair.displayListCount = displayListCount;
    // Before the test for an area, so that a pair without drawing hands the operations to the GPU
    // too.
    handOverOperations(pair);
    if (!pair.drawColorArea.hasArea()) return;

    // The depth image has no width of its own and takes the color's. The height is how far down
    // the drawing reached, not the screen's.
    const u32 width = pair.colorImage.width, height = u32(std::clamp(pair.drawColorArea.bottom(1), 0, greatest_height));
    Framebuffer& color = framebuffers.acquire(pair.colorImage.address, pair.colorImage.siz, width, height);
    color.addDitherPatterns(pair.ditherCounts);
    pair.colorOverwritten = trackFramebuffer(color, pair.colorImage.fmt, pair.drawColorArea);

    if (pair.readsDepth || pair.writesDepth) {
        Framebuffer& depth = framebuffers.acquire(pair.depthImage, Bits16, width, height);
        depth.usedAsDepth = true;
        pair.depthOverwritten = trackFramebuffer(depth, Depth, pair.drawDepthArea);
        // Depth can be cleared by filling it as a color image. That shows only when the next pair
        // uses the address for depth, so the pair before is marked afterwards.
        if (workload.framebufferPairs.size() > 1) {
            FramebufferPair& previous = workload.framebufferPairs[workload.framebufferPairs.size() - 2];
            previous.clearsDepth |=
                previous.fillOnly && previous.colorImage.address == pair.depthImage && previous.colorImage.siz == Bits16;
        }
    }
    pair.needsSync |= pair.colorOverwritten || pair.depthOverwritten;
    if (pair.needsSync) framebuffers.clearTmemFlags();
}

// What the GPU has to do before the pair is drawn.
void State::handOverOperations(FramebufferPair& pair)
{
    pair.startOperations.insert(pair.startOperations.end(), pendingOperations.begin(), pendingOperations.end());
    pair.ramUploads.insert(pair.ramUploads.end(), ramUploads.begin(), ramUploads.end());
    pendingOperations.clear();
    ramUploads.clear();
}

// A texture that comes from what this pair drew needs the pair to be drawn first.
void State::endPairBeforeReading(u64 start, u64 end)
{
    if (!pairIsOpen) return;
    flush();
    const FramebufferPair& pair = workload.pair();
    // The rows from the first to the last drawn count at full width: rows 10 to 20 of 640 bytes
    // are the bytes 6400 to 12800 after the address.
    const auto isRead = [&](s64 address, s64 rowBytes, const FixedRect& area) {
        return area.hasArea() && s64(end) > address + rowBytes * area.top(0) &&
               s64(start) < address + rowBytes * area.bottom(1);
    };
    if (isRead(pair.colorImage.address, pair.colorImage.rowBytes(), pair.drawColorArea))
        endFramebufferPair(FramebufferPair::FlushReason::ColorIsSampled);
    else if ((pair.readsDepth || pair.writesDepth) && isRead(pair.depthImage, pair.colorImage.width * 2, pair.drawDepthArea))
        endFramebufferPair(FramebufferPair::FlushReason::DepthIsSampled);
}

// Marks the draw calls that show one background. A range that is not ended is dropped.
void State::beginCallRange(u64 tag)
{
    if (tag == callRange.tag) return;
    // Triangles from before the range must not be counted in it.
    flush();
    callRange = {0, 0, 0, 0, tag};
}

void State::endCallRange()
{
    if (!callRange.tag) return;
    // Counts the pending call, so it must come before the test of `callCount`; a range without
    // calls is not recorded.
    flush();
    if (callRange.callCount) workload.callRanges.push_back(callRange);
    callRange = {};
}

}
