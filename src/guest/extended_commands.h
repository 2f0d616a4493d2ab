// The renderer's own display-list commands, for whoever writes them. A list turns them on, and they stay on until its full
// sync. They have a number of their own, and after it the index of what they do.
#pragma once

#include "guest/display_list_command.h"

#include <array>

namespace Vantor {

// Words that no game has in this place. They follow a number that does nothing on the console.
constexpr u32 extended_escape = 0x3A7C51;
constexpr u32 f3dex2_no_operation = 0xE0;
constexpr u32 extended_opcode = 0x64;

enum class ExtendedGbiCommand : u32 {
    NoOperation = 0,
    TexRect = 2,
    FillRect,
    LoadViewport,
    SetScissor,
    SetRectAlign,
    SetViewportAlign,
    SetScissorAlign,
    SetRefreshRate,
    BeginVertexDepthTest,
    EndVertexDepthTest,
    PushMatrixGroup,
    PopMatrixGroups,
    SetUpscale,   // also rectangles
    SetBilinear,  // 0 as the player wants, 1 where the game does, 2 always
    SetScaleLod,
    SetForceBranch,
    SetRenderToRam,
    EditMatrixGroups,
    LoadVertices,
    PushViewport,
    PopViewport,
    PushScissor,
    PopScissor,
    PushOtherMode,
    PopOtherMode,
    PushCombine,
    PopCombine,
    PushProjectionMatrix,
    PopProjectionMatrix,
    PushEnvColor,
    PopEnvColor,
    PushBlendColor,
    PopBlendColor,
    PushFogColor,
    PopFogColor,
    PushFillColor,
    PopFillColor,
    PushPrimColor,
    PopPrimColor,
    PushGeometryMode,
    PopGeometryMode,
    SetDitherNoiseStrength,  // in 1024ths
    SetExtendedRdram,
    LoadExtProjMatrix,
    LoadExtViewMatrix,
    SetNearClipping,
    LoadMatrixFloat,
    SetVertexPositionSource,
    SetTexcoordWrap,
    SetRectFlags,
    Count
};
static_assert(u32(ExtendedGbiCommand::Count) == 52);

// Turns the commands on in lists of the game's own microcode.
constexpr DisplayListCommand enableExtendedGBI{f3dex2_no_operation << 24 | extended_escape, 1u << 28 | extended_opcode};
constexpr DisplayListCommand disableExtendedGBI{f3dex2_no_operation << 24 | extended_escape, 2u << 28};

// All that are one word long: its argument is a number, a flag or an address.
constexpr DisplayListCommand encode(ExtendedGbiCommand command, u32 argument = 0)
{
    return {extended_opcode << 24 | u32(command), argument};
}

// Where the sides of a rectangle count from: of the picture's width, in 1024ths; 2048 for none.
struct Origins {
    u32 left = 2048, right = 2048;
};

// Frames in between follow a matrix by its id. Settings are those of TransformGroup; ids can be anything but all ones.
struct MatrixGroupBits {
    u32 mode = 1, position = 2, rotation = 2, scale = 2, skew = 2, perspective = 2, vertices = 0, texcoords = 0, tile = 2;
    u32 lookAt = 2, ordering = 1, aspect = 0, edit = 0;

    constexpr u32 encode(bool push, bool isProjection) const
    {
        return u32(push) | u32(isProjection) << 1 | mode << 2 | position << 3 | rotation << 5 | scale << 7 | skew << 9 |
               perspective << 11 | vertices << 13 | tile << 15 | ordering << 17 | edit << 19 | aspect << 20 | texcoords << 22 |
               lookAt << 24;
    }
};
constexpr std::array<DisplayListCommand, 2> encodePushMatrixGroup(u32 id, bool push, bool isProjection, MatrixGroupBits bits)
{
    return {encode(ExtendedGbiCommand::PushMatrixGroup, id), {bits.encode(push, isProjection), 0}};
}

// The parameters are those of the console's own matrix command.
constexpr std::array<DisplayListCommand, 2> encodeLoadMatrixFloat(u32 address, u32 parameters)
{
    return {encode(ExtendedGbiCommand::LoadMatrixFloat, parameters), {0, address}};
}

}
