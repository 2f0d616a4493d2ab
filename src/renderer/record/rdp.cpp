/*
 * Keeps the modes, colours, tiles and images that a display list sets, until a draw takes them.
 * Setters store the value and, except for the colour and depth image, mark its attribute as
 * changed; fill then copies modes, colours and scissor into a DrawState. Texture loads go another
 * way: load checks them, charges for them, ends a pair they may read from and records them in the
 * workload.
 */
#include "renderer/record/rdp.h"

#include "renderer/record/maths.h"
#include "renderer/record/state.h"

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

void RDP::reset()
{
    // Coordinates count quarter pixels, so this is 2048 pixels.
    constexpr s32 largest_screen = 2048 * 4;
    scissor.reset({{0, 0, largest_screen, largest_screen}, 0, no_origin, no_origin});
}

void RDP::resetExtended()
{
    rectAlign = scissorAlign = {};
    scissor->leftOrigin = scissor->rightOrigin = no_origin;
    rectFlags = 0;
    drawFlags = 0;
}

void RDP::setOtherMode(const OtherMode& mode)
{
    if (otherMode == mode) return;
    otherMode = mode;
    state.markChanged(DrawAttribute::OtherMode);
}

void RDP::setCombine(const Combiner& value)
{
    // Only the top of the stack is compared and replaced; entries below it wait to be popped.
    if (combine.top() == value) return;
    combine.top() = value;
    state.markChanged(DrawAttribute::Combine);
}

void RDP::setPrimColor(u32 lodFraction, u32 minimumLevel, u32 color)
{
    // A fraction of 128 becomes 0.5 and 255 about 0.996, just short of one; a minimum level of 16
    // becomes 0.5.
    primColor.top() = {colorFromRGBA8(color), {f32(lodFraction) / 256, f32(minimumLevel) / 32}};
    state.markChanged(DrawAttribute::PrimColor);
}

void RDP::setColor(Stack<Float4>& stack, DrawAttribute attribute, u32 color)
{
    stack.top() = colorFromRGBA8(color);
    state.markChanged(attribute);
}

void RDP::setFillColor(u32 color)
{
    fillColor.top() = color;
    state.markChanged(DrawAttribute::FillColor);
}

void RDP::setPrimDepth(u16 z, u16 dz)
{
    // The top bit of z is dropped, so 0x4000 and 0xC000 both become 0.5.
    primDepth = {f32(z & 0x7FFF) / 0x8000, f32(dz) / 0xFFFF};
    state.markChanged(DrawAttribute::PrimDepth);
}

void RDP::setConvert(const std::array<s32, 6>& coefficients)
{
    convert = coefficients;
    state.markChanged(DrawAttribute::Convert);
}

void RDP::setKey(u32 channel, u32 center, u32 scale)
{
    keyCenter[channel] = f32(center) / 255;
    keyScale[channel] = f32(scale) / 255;
    state.markChanged(DrawAttribute::Key);
}

void RDP::setDrawFlags(u32 mask, u32 flags)
{
    // Bits in mask are cleared first, then flags are added whole, even those outside mask: 0110
    // with mask 0010 and flags 1000 becomes 1100.
    drawFlags = (drawFlags & ~mask) | flags;
    state.markChanged(DrawAttribute::ExtendedRdpFlags);
}

void RDP::fill(DrawState& draw) const
{
    draw.combine = combine.top();
    draw.otherMode = otherMode;
    // The values must stand in the order of the fields they fill, as no names tie them together.
    draw.colors = {primColor->color,
                   primColor->lod,
                   primDepth,
                   envColor.top(),
                   fogColor.top(),
                   blendColor.top(),
                   keyCenter,
                   0,
                   keyScale,
                   0,
                   {},
                   {}};
    std::copy(convert.begin(), convert.end(), draw.colors.convertK);
    draw.fillColor = fillColor.top();
    draw.scissor = scissor.top();
    draw.drawFlags = drawFlags;
}

void RDP::setTile(u8 tile, const TileDescriptor& descriptor)
{
    // The new descriptor brings sizes of its own, so the old four are kept aside and put back.
    // setTileSize marks the change too.
    const TileDescriptor before = std::exchange(tiles[tile], descriptor);
    setTileSize(tile, before.uls, before.ult, before.lrs, before.lrt);
}

void RDP::setTileSize(u8 tile, u16 uls, u16 ult, u16 lrs, u16 lrt)
{
    tiles[tile].uls = uls;
    tiles[tile].ult = ult;
    tiles[tile].lrs = lrs;
    tiles[tile].lrt = lrt;
    state.markChanged(DrawAttribute::Texture);
}

void RDP::setTextureImage(const Image& image)
{
    textureImage = image;
    textureImage.address = state.physical(image.address);
    state.markChanged(DrawAttribute::Texture);
}

void RDP::setColorImage(const Image& image)
{
    colorImage = image;
    colorImage.address = state.physical(image.address);
}

void RDP::setDepthImage(u32 address) { depthImage = state.physical(address); }

void RDP::setTileTextureHash(u8 tile, u64 hash)
{
    tileTextureHashes[tile] = hash;
    state.markChanged(DrawAttribute::Texture);
}

void RDP::load(LoadOperation::Type type, u8 tile, u16 uls, u16 ult, u16 lrs, u16 lrt)
{
    // The tile keeps this size even if the load is turned down below, and the descriptor copied
    // into load must already have it.
    setTileSize(tile, uls, ult, lrs, lrt);
    const LoadOperation load{type, tiles[tile], textureImage};
    if (!load.isSound()) return;
    const auto source = load.source();
    if (!state.rdram.holds(source.start, source.end - source.start)) return;

    constexpr u32 words_per_command = 16;
    // Big loads use up the list's allowance like commands do: 2048 words in one row cost 128.
    if (!state.cursor.spend(source.words * source.rows / words_per_command)) return;
    if (state.settings.developerMode) warnOfSizes(load, tile);
    // What was drawn so far may be the very texture to be read, so its pair has to end before the
    // load is recorded.
    state.endPairBeforeReading(source.start, source.end);
    state.framebuffers.recordLoad(load, state.settings.copyWithGpu, state.pendingOperations);
    state.workload.loadOperations.push_back(load);
}

void RDP::warnOfSizes(const LoadOperation& load, u8 tile) const
{
    // The load is added to the list after this, so the size now is the index it will get.
    const u32 number = u32(state.workload.loadOperations.size());
    const std::string start = "Load Operation #" + std::to_string(number) + ": RDP::";
    const std::string imageSize = std::to_string(load.image.siz), tileSize = std::to_string(load.tile.siz);
    const std::string ofTile = "tile descriptor #" + std::to_string(tile) + " with siz " + tileSize;
    std::string message;
    // Tiles and blocks need equal sizes in image and tile. A palette needs 16 bits in the image
    // and 4 in the tile, and of two mismatches only the image's is told.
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
    state.warn(Warning::Load, {number}, start + message);
}

}
