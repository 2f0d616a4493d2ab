// Pictures in the console's memory, and how its rasteriser reads them.
#pragma once

#include "renderer/record/rdp/fixed_rect.h"
#include "renderer/record/rdram.h"
#include "renderer/shaders/parts/records.h"

namespace Vantor {

// The console's formats and pixel sizes.
enum Format : u8 { RGBA, YUV, ColorIndex, IntensityAlpha, Intensity, Depth };
enum PixelSize : u8 { Bits4, Bits8, Bits16, Bits32 };

struct Image {
    u32 address = 0;
    u8 fmt = RGBA, siz = Bits4;
    u16 width = 0;

    u32 rowBytes() const { return (u32(width) << siz) >> 1; }
    friend bool operator==(const Image&, const Image&) = default;
};

// How a tile is addressed in one direction.
struct TileAxis {
    u8 mode, mask, shift;
    u16 start, end;  // in quarter texels

    bool clamps() const { return mask == 0 || mode & addressClamp; }
    u32 period() const { return mask ? 1u << mask : 0xFFFF; }
    f32 scale() const;        // from the vertices' texture coordinates
    u16 sampleSize() const;   // how many texels can be reached at all
    u32 samplerMode() const;  // 0 wraps, 1 mirrors, 2 clamps
    bool hasSampler() const;  // the GPU can do it

    // How many texels the coordinates between these can reach.
    s32 reachableSize(s32 lowest, s32 highest) const;
};

// A part of the console's texture memory, as a picture.
struct TileDescriptor {
    u8 fmt = RGBA, siz = Bits4;
    u16 line = 0, tmem = 0;  // in words of 64 bits
    u8 palette = 0, cms = 0, cmt = 0, masks = 0, maskt = 0, shifts = 0, shiftt = 0;
    u16 uls = 0, ult = 0, lrs = 0, lrt = 0;  // in quarter texels; of a block lrt is the step per word

    // Such texels lie half in the lower, half in the upper part of texture memory.
    bool isRGBA32() const { return fmt == RGBA && siz == Bits32; }
    TileAxis s() const { return {cms, masks, shifts, uls, lrs}; }
    TileAxis t() const { return {cmt, maskt, shiftt, ult, lrt}; }

    // What texels take in texture memory, and how much there is: the upper half may hold the palette.
    u32 rowBytes(u32 width) const { return ((width << std::min<u32>(siz, Bits16)) + 1) >> 1; }
    u32 tmemBytes(u32 width, u32 height) const { return rowBytes(width) + (height - 1) * line * 8; }
    u32 tmemSize(u32 tlut) const { return tlut || isRGBA32() ? 2048 : 4096; }
    u32 texelsPerLine() const { return u32(line) << ((isRGBA32() ? 5 : 4) - siz); }
    friend bool operator==(const TileDescriptor&, const TileDescriptor&) = default;
};

// A load into texture memory. It is done when the workload is finished, if a draw call wants it.
struct LoadOperation {
    enum Type : u8 { Tile, Block, Palette };

    // What it reads: rows of words, or of palette entries, which become words.
    struct Source {
        u32 start, stride, rows, words, rowBytes;
        u64 end;  // as if palette entries were words already
    };

    Type type = Tile;
    TileDescriptor tile;
    Image image;
    u8 tileNumber = 0;

    bool isSound() const;  // its end lies behind its start
    Source source() const;
    u64 key() const;
    friend bool operator==(const LoadOperation&, const LoadOperation&) = default;
};

}
