/*
 * Turns what lists set on the rasteriser into changes of the setup that DrawCallAssembler holds;
 * the RDP keeps no second copy. Each write goes through change(), which marks the attribute as
 * differing from the pending call even if the value is the same, so setters that compare first
 * spare a mark when a list repeats itself. Image addresses are made physical before they are
 * stored. A load takes its tile and its image from the setup, so the commands that set these have
 * to come before it.
 */
#include "renderer/record/rdp/rdp.h"

#include "renderer/record/maths.h"

#include <utility>

namespace Vantor {

RDP::RDP(const RecordSettings& settings, const Rdram& rdram, DrawCallAssembler& calls)
    : settings(settings), rdram(rdram), calls(calls)
{
    // In quarter pixels, so 8192 for 2048 pixels. It holds until a list sets a scissor of its own.
    constexpr s32 largest_screen = 2048 * 4;
    calls.change(DrawAttribute::Scissor).scissor.rect = {0, 0, largest_screen, largest_screen};
}

void RDP::resetExtended()
{
    extendedRdram = false;
    rectAlign = scissorAlign = {};
    rectFlags = 0;
    changeDrawFlags() = {};
    // Only the anchors go back to none. The scissor's rectangle and mode stay as they were.
    Scissor& scissor = calls.change(DrawAttribute::Scissor).scissor;
    scissor.leftOrigin = scissor.rightOrigin = no_origin;
}

void RDP::setOtherMode(const OtherMode& mode)
{
    if (mode != otherMode()) calls.change(DrawAttribute::OtherMode).otherMode = mode;
}

void RDP::setCombine(const Combiner& value)
{
    if (value != calls.setup().combine) calls.change(DrawAttribute::Combine).combine = value;
}

void RDP::setPrimColor(u32 lodFraction, u32 minimumLevel, u32 color)
{
    RDPParams& colors = calls.change(DrawAttribute::PrimColor).colors;
    colors.primColor = colorFromRGBA8(color);
    // A fraction of 128 becomes 0.5, and so does a minimum level of 16.
    colors.primLOD = {f32(lodFraction) / 256, f32(minimumLevel) / 32};
}

void RDP::setEnvColor(u32 color) { calls.change(DrawAttribute::EnvColor).colors.envColor = colorFromRGBA8(color); }
void RDP::setFogColor(u32 color) { calls.change(DrawAttribute::FogColor).colors.fogColor = colorFromRGBA8(color); }
void RDP::setBlendColor(u32 color) { calls.change(DrawAttribute::BlendColor).colors.blendColor = colorFromRGBA8(color); }
void RDP::setFillColor(u32 color) { calls.change(DrawAttribute::FillColor).fillColor = color; }

void RDP::setPrimDepth(u16 z, u16 dz)
{
    // The top bit of z is dropped, so 0x4000 and 0xC000 both become 0.5.
    calls.change(DrawAttribute::PrimDepth).colors.primDepth = {f32(z & 0x7FFF) / 0x8000, f32(dz) / 0xFFFF};
}

void RDP::setConvert(const std::array<s32, 6>& coefficients)
{
    std::ranges::copy(coefficients, calls.change(DrawAttribute::Convert).colors.convertK);
}

void RDP::setKey(u32 channel, u32 center, u32 scale)
{
    RDPParams& colors = calls.change(DrawAttribute::Key).colors;
    colors.keyCenter[channel] = f32(center) / 255;
    colors.keyScale[channel] = f32(scale) / 255;
}

void RDP::setTile(u8 tile, const TileDescriptor& descriptor)
{
    // The new descriptor overwrites the size too, so the old one is taken out here and its size
    // put back below.
    const TileDescriptor before = std::exchange(calls.change(DrawAttribute::Texture).tiles[tile], descriptor);
    setTileSize(tile, before.uls, before.ult, before.lrs, before.lrt);
}

void RDP::setTileSize(u8 tile, u16 uls, u16 ult, u16 lrs, u16 lrt)
{
    TileDescriptor& descriptor = calls.change(DrawAttribute::Texture).tiles[tile];
    descriptor.uls = uls;
    descriptor.ult = ult;
    descriptor.lrs = lrs;
    descriptor.lrt = lrt;
}

void RDP::setTextureImage(Image image)
{
    image.address = physical(image.address);
    calls.change(DrawAttribute::Texture).textureImage = image;
}

void RDP::setColorImage(Image image)
{
    image.address = physical(image.address);
    // Compared after masking, so two spellings of one physical address count as no change.
    // 0x81000000 becomes 0x01000000 with extended memory on, and 0 with it off.
    if (image != calls.setup().colorImage) calls.change(DrawAttribute::ColorDepthImage).colorImage = image;
}

void RDP::setDepthImage(u32 address)
{
    const u32 image = physical(address);
    if (image != calls.setup().depthImage) calls.change(DrawAttribute::ColorDepthImage).depthImage = image;
}

void RDP::setTileTextureHash(u8 tile, u64 hash) { calls.change(DrawAttribute::Texture).tileTextureHashes[tile] = hash; }

void RDP::load(LoadOperation::Type type, u8 tile, u16 uls, u16 ult, u16 lrs, u16 lrt)
{
    // The size has to be in the tile before the load is built from it. It stays there even if the
    // load is dropped below.
    setTileSize(tile, uls, ult, lrs, lrt);
    const LoadOperation load{type, calls.setup().tiles[tile], calls.setup().textureImage, tile};
    if (!load.isSound()) return;
    const auto source = load.source();
    if (rdram.holds(source.start, source.end - source.start)) calls.addLoad(load);
}

}
