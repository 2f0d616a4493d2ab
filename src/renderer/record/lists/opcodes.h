// The numbers of the commands: the highest byte of their first word.
#pragma once

#include "guest/memory.h"

namespace Vantor::opcodes {

// The rasteriser's, which every microcode passes on. It sees only their low six bits.
namespace rdp {
enum : u8 {
    // Eight kinds of triangles in a row, which differ in their low three bits. Only the raw table
    // has handlers for them.
    FirstTriangle = 0xC8,
    LastTriangle = 0xCF,
    TexRect = 0xE4,
    TexRectFlip = 0xE5,
    FullSync = 0xE9,
    SetKeyGreenBlue = 0xEA,
    SetKeyRed = 0xEB,
    SetConvert = 0xEC,
    SetScissor = 0xED,
    SetPrimDepth = 0xEE,
    SetOtherMode = 0xEF,
    LoadPalette = 0xF0,
    SetTileSize = 0xF2,
    LoadBlock = 0xF3,
    LoadTile = 0xF4,
    SetTile = 0xF5,
    FillRect = 0xF6,
    SetFillColor = 0xF7,
    SetFogColor = 0xF8,
    SetBlendColor = 0xF9,
    SetPrimColor = 0xFA,
    SetEnvColor = 0xFB,
    SetCombine = 0xFC,
    SetTextureImage = 0xFD,
    SetDepthImage = 0xFE,
    SetColorImage = 0xFF,
};
}
// Six bits make 64 numbers, 0xC0 to 0xFF here. The raw table moves that many entries down to 0.
constexpr u32 rdp_command_count = 64;

// The first generation.
namespace f3d {
enum : u8 {
    NoOperation = 0x00,
    Matrix = 0x01,
    MoveMemory = 0x03,
    Vertices = 0x04,
    CallList = 0x06,
    VertexColors = 0x07,
    LoadMicrocode = 0xAF,
    BranchOnDepth = 0xB0,
    // Up to four packed triangles, two plain ones or, for sprites, the render mode: the family
    // decides.
    Triangles = 0xB1,
    ModifyVertex = 0xB2,
    // Where vertex numbers are multiplied by 5, this one brings the half word that others send as
    // Half1.
    Half2 = 0xB3,
    Half1 = 0xB4,
    Quadrangle = 0xB5,
    ClearGeometryMode = 0xB6,
    SetGeometryMode = 0xB7,
    EndList = 0xB8,
    SetOtherModeL = 0xB9,
    SetOtherModeH = 0xBA,
    Texture = 0xBB,
    MoveWord = 0xBC,
    // In the family with packed triangles and no separate colours this moves a word.
    PopMatrix = 0xBD,
    CullList = 0xBE,
    Triangle = 0xBF,
};
}

// The second generation.
namespace f3dex2 {
enum : u8 {
    Vertices = 0x01,
    ModifyVertex = 0x02,
    CullList = 0x03,
    // Compares depth in F3DEX2 and W in F3DZEX2.
    Branch = 0x04,
    Triangle = 0x05,
    Triangles = 0x06,
    Quadrangle = 0x07,
    Special = 0xD5,
    Texture = 0xD7,
    PopMatrix = 0xD8,
    GeometryMode = 0xD9,
    Matrix = 0xDA,
    MoveWord = 0xDB,
    MoveMemory = 0xDC,
    LoadMicrocode = 0xDD,
    CallList = 0xDE,
    EndList = 0xDF,
    NoOperation = 0xE0,
    Half1 = 0xE1,
    SetOtherModeL = 0xE2,
    SetOtherModeH = 0xE3,
    // Has no handler, as drawTexRect takes it along with its rectangle.
    Half2 = 0xF1,
};
}

// What the microcodes for sprites have in the place of their generation's.
namespace s2dex {
enum : u8 {
    Background1Cycle = 0x01,
    BackgroundCopy = 0x02,
    ObjectRenderMode = 0xB1,
    LoadTexture = 0xC1,
    LoadAndSprite = 0xC2,
    LoadAndRect = 0xC3,
    LoadAndMovedRect = 0xC4,
};
}

namespace s2dex2 {
// These overlap the triangles of F3DEX2, so the two tables cannot be merged.
enum : u8 {
    LoadTexture = 0x05,
    LoadAndSprite = 0x06,
    LoadAndRect = 0x07,
    LoadAndMovedRect = 0x08,
    Background1Cycle = 0x09,
    BackgroundCopy = 0x0A,
    ObjectRenderMode = 0x0B,
};
}

}
