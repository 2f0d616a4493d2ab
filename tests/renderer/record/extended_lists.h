// The renderer's own commands that take more than a number, as mods write them.
#pragma once

#include "guest/extended_commands.h"

namespace Vantor {

// In quarter pixels.
struct Corners {
    // Alignment commands use the same four fields as offsets, one for each side of a rectangle.
    s32 ulx = 0, uly = 0, lrx = 0, lry = 0;
};

// The mask keeps the sign bits of a negative low half out of the high one: (-4, 16) gives
// 0xFFFC0010 and (1, -1) gives 0x0001FFFF. Both numbers must fit into 16 bits.
constexpr u32 encodePair(s32 high, s32 low) { return u32(high) << 16 | (u32(low) & 0xFFFF); }
constexpr DisplayListCommand encode(const Corners& corners)
{
    return {encodePair(corners.ulx, corners.uly), encodePair(corners.lrx, corners.lry)};
}

// The origins have 12 bits each, from bits 3 and 15, between the tile and the flip flag. Nothing
// is masked, so a tile above 7 or an origin above 4095 would run into the next field.
constexpr std::array<DisplayListCommand, 3> encodeTexRect(const Corners& rect, u32 tile, s32 s, s32 t, s32 dsdx, s32 dtdy,
                                                          bool flip, Origins origins)
{
    return {encode(ExtendedGbiCommand::TexRect, tile | origins.left << 3 | origins.right << 15 | u32(flip) << 27),
            encode(rect),
            {encodePair(s, t), encodePair(dsdx, dtdy)}};
}
// Without a tile the origins begin at bit 0: 1024 on both sides gives 0x400400.
constexpr std::array<DisplayListCommand, 2> encodeFillRect(const Corners& rect, Origins origins)
{
    return {encode(ExtendedGbiCommand::FillRect, origins.left | origins.right << 12), encode(rect)};
}
constexpr std::array<DisplayListCommand, 2> encodeLoadViewport(u32 address, u32 origin)
{
    return {encode(ExtendedGbiCommand::LoadViewport, origin), {0, address}};
}
constexpr std::array<DisplayListCommand, 2> encodeSetRectAlign(Origins origins, const Corners& offset)
{
    return {encode(ExtendedGbiCommand::SetRectAlign, origins.left | origins.right << 12), encode(offset)};
}
// Offset and bounds are encoded alike, so only their order tells them apart.
constexpr std::array<DisplayListCommand, 3> encodeSetScissorAlign(Origins origins, const Corners& offset, const Corners& bounds)
{
    return {encode(ExtendedGbiCommand::SetScissorAlign, origins.left | origins.right << 12), encode(offset), encode(bounds)};
}

// No id is sent. The group is found by the address of its matrix and keeps the id it was pushed
// with.
constexpr std::array<DisplayListCommand, 2> encodeEditMatrixGroups(u32 address, bool isProjection, MatrixGroupBits bits)
{
    return {encode(ExtendedGbiCommand::EditMatrixGroups, address), {bits.encode(false, isProjection), 0}};
}
// The count must stay below 256, or it would set the projection flag at bit 8.
constexpr DisplayListCommand encodePopMatrixGroups(u32 count, bool isProjection)
{
    return encode(ExtendedGbiCommand::PopMatrixGroups, count | u32(isProjection) << 8);
}

// The first vertex takes the low eight bits and the count those above: one vertex at index 0 gives
// 0x100.
constexpr std::array<DisplayListCommand, 2> encodeLoadVertices(u32 address, u32 count, u32 first)
{
    return {encode(ExtendedGbiCommand::LoadVertices, count << 8 | first), {0, address}};
}
// Slot 0 gives positions to the vertices that lie from an address on, slot 1 how they move.
constexpr std::array<DisplayListCommand, 2> encodeVertexPositionSource(bool enabled, u32 slot, u32 positions, u32 vertices)
{
    return {encode(ExtendedGbiCommand::SetVertexPositionSource, u32(enabled) | slot << 1), {positions, vertices}};
}
// By how many quarter texels a texture may scroll from frame to frame.
constexpr DisplayListCommand encodeTexcoordWrap(s32 s, s32 t)
{
    return encode(ExtendedGbiCommand::SetTexcoordWrap, encodePair(s, t));
}

}
