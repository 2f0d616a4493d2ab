/*
 * Gathers triangles and rectangles into draw calls and writes them, with their tiles and loads,
 * into the workload. Geometry goes through beginGeometry, which ends the pending call if the
 * images, the projection or any marked state has changed and then takes over the current state;
 * otherwise triangles join the pending call. flush writes that call out, and must run before the
 * pair, the projection, the texture or the call range it belongs to is replaced.
 */
#include "renderer/record/rdp/draw_calls.h"

#include "renderer/record/limits.h"
#include "renderer/record/rdp/combiner.h"

#include <cmath>

namespace Vantor {

const char* drawAttributeName(u32 attribute)
{
    switch (DrawAttribute(attribute)) {
    case DrawAttribute::Zero: return "Zero";
    case DrawAttribute::UID: return "UID";
    case DrawAttribute::Tris: return "Tris";
    case DrawAttribute::Scissor: return "Scissor";
    case DrawAttribute::Combine: return "Combine";
    case DrawAttribute::Texture: return "Texture";
    case DrawAttribute::OtherMode: return "OtherMode";
    case DrawAttribute::GeometryMode: return "GeometryMode";
    case DrawAttribute::PrimColor: return "PrimColor";
    case DrawAttribute::EnvColor: return "EnvColor";
    case DrawAttribute::FogColor: return "FogColor";
    case DrawAttribute::FillColor: return "FillColor";
    case DrawAttribute::BlendColor: return "BlendColor";
    case DrawAttribute::Lights: return "Lights";
    case DrawAttribute::Extended: return "Extended";
    default: return "Unknown";
    }
}

void DrawCallAssembler::startWorkload()
{
    // Bits 0 to 27, enough for each attribute number up to ExtendedRdpFlags, so the first geometry
    // takes over the whole state.
    constexpr u32 all_changes = 0x0FFFFFFF;
    changes = all_changes;
    call = {};
    loadsTaken = 0;
}

void DrawCallAssembler::flush()
{
    if (call.triangleCount == 0) return;
    // The changes marked since the call took its state, so those that came after it, not those it
    // began with.
    call.changes = changes;
    call.callIndex = workload.drawCallCount++;
    workload.pair().addDrawCall(call);
    if (callRange.tag && callRange.callCount++ == 0) callRange.firstCall = call.callIndex;

    const Float2 &low = call.texcoords.low, &high = call.texcoords.high;
    // Without texture coordinates the low end still lies above the high one, and the tiles keep
    // their extents.
    const u32 reachedTiles = low[0] <= high[0] ? call.tileCount : 0;
    for (DrawCallTile& tile : std::span(workload.drawCallTiles).subspan(call.firstTile, reachedTiles)) {
        tile.minS = std::min(tile.minS, guest::truncate(low[0]));
        tile.minT = std::min(tile.minT, guest::truncate(low[1]));
        // Rounded up, so that a reach of 7.1 covers up to 8.
        tile.maxS = std::max(tile.maxS, guest::truncate(std::ceil(high[0])));
        tile.maxT = std::max(tile.maxT, guest::truncate(std::ceil(high[1])));
    }

    // Only what belongs to the geometry is cleared. State, firstTile and tileCount stay, so the
    // next call shares the tiles if nothing about them changes.
    const DrawCall empty;
    call.triangleCount = 0;
    call.texcoords = empty.texcoords;
    call.minWorldIndex = empty.minWorldIndex;
    call.maxWorldIndex = empty.maxWorldIndex;
    call.firstLoad = call.loadCount = 0;
    static_cast<RectPlacement&>(call) = {};
    call.minListDepth = empty.minListDepth;
    cursor.spend(cost_of_draw_call);
}

void DrawCallAssembler::setTexture(const TextureState& texture)
{
    if (call.texture == texture) return;
    flush();  // the pending call has the texture before
    call.texture = texture;
    change(DrawAttribute::Texture);
}

void DrawCallAssembler::addTriangle(Projection::Type type, u32 transformsIndex, const std::array<u32, 3>& vertices)
{
    // Must come first: it may end the pending call, and the vertices belong to the one after.
    beginGeometry(type, transformsIndex);
    for (const u32 vertex : vertices) {
        workload.faceIndices.push_back(vertex);
        call.texcoords.include(workload.texcoords[vertex]);
        call.minWorldIndex = std::min(call.minWorldIndex, workload.worldIndices[vertex]);
        call.maxWorldIndex = std::max(call.maxWorldIndex, workload.worldIndices[vertex]);
    }
    ++call.triangleCount;
    // Held below no_depth, so that a very deep list isn't taken for one without a depth.
    call.minListDepth = u8(std::min({u32(call.minListDepth), cursor.depth(), DrawCall::no_depth - 1u}));
}

void DrawCallAssembler::addTriangle(const RawTriangle& triangle)
{
    beginGeometry(Projection::Triangle, 0);
    call.minWorldIndex = call.maxWorldIndex = 0;
    ++call.triangleCount;
    workload.rdpTriPositions.insert(workload.rdpTriPositions.end(), triangle.positions.begin(), triangle.positions.end());
    workload.rdpTriColors.insert(workload.rdpTriColors.end(), triangle.colors.begin(), triangle.colors.end());
    workload.rdpTriTexcoords.insert(workload.rdpTriTexcoords.end(), triangle.texcoords.begin(), triangle.texcoords.end());
}

// Each has a call of its own. The GPU puts the corners where they belong, so that they fit a picture of any size.
void DrawCallAssembler::addRectangle(const RectPlacement& placement, const RectTexcoords& texcoords)
{
    // Even without a change the call before must end, as a rectangle's placement holds for the
    // whole call.
    flush();
    beginGeometry(Projection::Rectangle, 0);
    addArea(placement.rect);
    static_cast<RectPlacement&>(call) = placement;
    call.minWorldIndex = call.maxWorldIndex = 0;
    call.texcoords = texcoords.visible;
    call.triangleCount = 2;

    constexpr Float4 upper_left{-1, 1, 0, 1}, upper_right{1, 1, 0, 1}, lower_left{-1, -1, 0, 1}, lower_right{1, -1, 0, 1};
    workload.rdpTriPositions.insert(workload.rdpTriPositions.end(),
                                    {upper_left, upper_right, lower_left, lower_right, upper_right, lower_left});
    workload.rdpTriTexcoords.insert(workload.rdpTriTexcoords.end(),
                                    {texcoords.upperLeft, texcoords.upperRight, texcoords.lowerLeft, texcoords.lowerRight,
                                     texcoords.upperRight, texcoords.lowerLeft});
    // Rectangles have no colours of their own; filler keeps the three lists equally long, as one
    // index counts in all of them.
    workload.rdpTriColors.resize(workload.rdpTriPositions.size());
}

void DrawCallAssembler::addArea(const FixedRect& area)
{
    const FixedRect& scissor = current.scissor.rect;
    // bounds takes in the whole scissor, while the area drawn is only the part of the rectangle
    // inside it.
    workload.pair().bounds.include(scissor);
    workload.pair().addArea(area.intersect(scissor), current.otherMode);
}

void DrawCallAssembler::addViewportArea(const FixedRect& area)
{
    workload.pair().viewportArea.include(area.intersect(current.scissor.rect));
}

void DrawCallAssembler::beginGeometry(Projection::Type type, u32 transformsIndex)
{
    if (!pairs.drawsInto(current.colorImage, current.depthImage)) {
        // Before the new pair opens, as flush adds the call to the workload's current pair.
        flush();
        pairs.open(current.colorImage, current.depthImage);
        change(DrawAttribute::ColorDepthImage);
        cursor.spend(cost_of_framebuffer_pair);
    }
    if (!workload.pair().isLastProjection(transformsIndex, type)) {
        flush();
        workload.pair().addProjection(transformsIndex, type);
    }
    // Nothing new: the geometry joins the pending call. A new pair gets past this, as it marks a
    // change.
    if (!changes) return;
    flush();
    updateDrawStatus();
    changes = 0;
}

void DrawCallAssembler::updateDrawStatus()
{
    static_cast<DrawState&>(call) = current;

    // These three decide which tiles a call needs; after other changes it goes on with those it
    // has.
    constexpr u32 changes_tiles =
        1u << u32(DrawAttribute::Combine) | 1u << u32(DrawAttribute::Texture) | 1u << u32(DrawAttribute::OtherMode);
    if (changes & changes_tiles) {
        const auto uses = [&](u32 texel) { return combinerUsesTexel(call.combine, call.otherMode, texel, false); };
        // A detail texture stands before the surface's own.
        const u32 levels = std::min(call.texture.levels + u32(call.otherMode.hasDetailTexture()), 8u);
        // Mipmaps take all levels, up to eight tiles. Otherwise the second texture needs two
        // entries even if the first is not used, so that it still stands second.
        call.tileCount = call.otherMode.hasTextureLod() ? levels : uses(1) ? 2 : uses(0) ? 1 : 0;
        call.firstTile = u32(workload.rdpTiles.size());
        // Tile numbers wrap: three from tile 6 are 6, 7 and 0.
        for (u32 i = 0; i < call.tileCount; ++i) addTile((call.texture.tile + i) % 8);
    }

    // It has every load since the call before.
    const u32 loads = u32(workload.loadOperations.size());
    // With 5 loads taken and 7 recorded, the call gets 2, starting at 5.
    call.loadCount += loads - loadsTaken;
    call.firstLoad = loads - call.loadCount;
    loadsTaken = loads;
}

// For the shader. Without textures all coordinates come to the tile's corner.
static RDPTile describeTile(const TileDescriptor& tile, bool on)
{
    const TileAxis s = tile.s(), t = tile.t();
    // Wrapping needs a mask, so without one the axis clamps.
    const auto address = [&](const TileAxis& axis) { return s32(axis.mode | (axis.mask && on ? 0 : addressClamp)); };
    // Lines and addresses count words of eight bytes. A mask is a power of two, so 5 gives 32
    // texels, and 0 stays 0 for none.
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

void DrawCallAssembler::addTile(u32 number)
{
    const TileDescriptor& descriptor = current.tiles[number];
    DrawCallTile& tile = workload.drawCallTiles.emplace_back();
    RDPTile& shaderTile = workload.rdpTiles.emplace_back();
    // Both lists have their entry by now, even for an unused tile, so that firstTile counts the
    // same in each.
    if (descriptor.line == 0) return;
    cursor.spend(cost_of_tile);

    const TileAxis s = descriptor.s(), t = descriptor.t();
    tile.used = true;
    tile.descriptor = descriptor;
    tile.tlut = call.otherMode.tlut();
    tile.sampleWidth = s.sampleSize();
    tile.sampleHeight = t.sampleSize();
    const u32 bytes = descriptor.tmemBytes(tile.sampleWidth, tile.sampleHeight);
    tile.rawTmem = bytes > descriptor.tmemSize(tile.tlut);
    shaderTile = describeTile(descriptor, call.texture.on);

    // RGBA32 splits its texels over both halves of texture memory, so each half has only 256 words
    // of eight bytes.
    const u32 words = descriptor.isRGBA32() ? 256 : 512;
    u32 start = descriptor.tmem % (descriptor.tmemSize(tile.tlut) / 8), end = start + bytes / 8;
    // What runs past the end wraps round, so the whole memory is searched: 480 plus 64 words gives
    // 544, more than 512.
    if (end > words) {
        start = 0;
        end = words;
    }
    tile.copy = framebuffers.findTmemTile(descriptor, start, end, tile.tlut != NoPalette);
    tile.readsFramebuffer = tile.copy.framebufferOverlap;
    if (settings.emulator.copyWithGpu && tile.copy.width) {
        tile.usesTileCopy = true;
        tile.hash = tile.copy.copyId;
        tile.copyHash = framebuffers.tileCopyHash(tile.copy.copyId, descriptor.tmem);
        tile.reinterpret = tile.tlut || tile.copy.needsReinterpretation;
    } else {
        tile.hash = current.tileTextureHashes[number];
        workload.pair().needsSync |= tile.readsFramebuffer;
        // Modes 2 and 1 give 8; 0 remains for no sampler.
        if (s.hasSampler() && t.hasSampler()) shaderTile.nativeSampler = 1 + 3 * s.samplerMode() + t.samplerMode();
    }
}

static void warnOfSizes(Workload& workload, const LoadOperation& load)
{
    // addLoad appends the load only after this, so the size is its index.
    const u32 number = u32(workload.loadOperations.size());
    const std::string start = "Load Operation #" + std::to_string(number) + ": RDP::";
    const std::string imageSize = std::to_string(load.image.siz), tileSize = std::to_string(load.tile.siz);
    const std::string ofTile = "tile descriptor #" + std::to_string(load.tileNumber) + " with siz " + tileSize;
    std::string message;
    if (load.type != LoadOperation::Palette) {
        if (load.image.siz == load.tile.siz) return;
        message = std::string(load.type == LoadOperation::Tile ? "loadTile" : "loadBlock") + " called with texture image siz " +
                  imageSize + " and " + ofTile + ". Pixel size mismatch might not work correctly.";
    } else if (load.image.siz != Bits16) {
        message = "loadTLUT called with incorrect texture image siz " + imageSize +
                  ". Loading TLUTs that don't use 16-bit formats might not work correctly.";
    } else if (load.tile.siz != Bits4) {
        message = "loadTLUT called with incorrect " + ofTile +
                  ". Loading TLUTs that don't use 4-bit formats as their tile size might not work correctly.";
    } else return;
    workload.warnings.push_back({Warning::Load, start + message, number});
}

void DrawCallAssembler::addLoad(const LoadOperation& load)
{
    const auto source = load.source();
    // A load that the list can no longer pay for is dropped whole.
    if (!cursor.spend(costOfLoad(source.words * source.rows))) return;
    if (settings.developerMode) warnOfSizes(workload, load);
    // The load may read what the open pair draws, so that pair ends before the load is recorded.
    endPairBeforeReading(source);
    pairs.recordLoad(load, settings.emulator.copyWithGpu);
    workload.loadOperations.push_back(load);
}

void DrawCallAssembler::endPairBeforeReading(const LoadOperation::Source& source)
{
    // The pending call still belongs to the pair that may end here.
    flush();
    pairs.endBeforeReading(source.start, source.end);
}

void DrawCallAssembler::beginCallRange(u64 tag)
{
    if (tag == callRange.tag) return;
    // The pending call still counts towards the range before.
    flush();
    callRange = {.tag = tag};
}

void DrawCallAssembler::endCallRange()
{
    if (!callRange.tag) return;
    // Comes before the count is read, as it may add the range's last call.
    flush();
    if (callRange.callCount) workload.callRanges.push_back(callRange);
    callRange = {};
}

}
