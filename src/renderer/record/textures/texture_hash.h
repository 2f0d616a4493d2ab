// The name of a texture: a hash of what the game loaded.
#pragma once

#include "renderer/record/textures/tmem.h"

namespace Vantor {

// How a tile's numbers choose colours from the palette: the other mode's bits.
enum PaletteMode : u32 { NoPalette = 0, PaletteRGBA16 = 0x8000, PaletteIA16 = 0xC000 };

// Where the colours of a tile's numbers lie, each four times.
struct PaletteArea {
    u32 start, size;

    explicit PaletteArea(const TileDescriptor& tile)
        : start(tile.siz == Bits4 ? Tmem::half + tile.palette * 128 : Tmem::half), size(tile.siz == Bits4 ? 128 : Tmem::half)
    {}
};

// Texture packs name their pictures by it, so it must never change.
u64 hashTmemTexture(const Tmem& tmem, const TileDescriptor& tile, u32 width, u32 height, u32 tlut);

}
