// The commands of the game's display lists, by name. Each is two words.
#pragma once

#include "guest/memory.h"

#include <array>

namespace game {

using namespace guest;

struct GraphicsCommand {
    u32 high, low;
};

// As the display processor numbers them. A byte has two pixels of the smallest size.
enum class PixelFormat : u8 { Colour = 0, Palette = 2, IntensityAlpha = 3, Intensity = 4 };
enum class PixelSize : u8 { Bits4, Bits8, Bits16, Bits32 };

struct Vertex {
    Small<s16> x, y, z;
    Small<u16> flags;  // the game's own: the microcode doesn't read them
    Small<s16> s, t;   // in 32nds of a texel
    u32 colour;        // or the normal, where a light shines
};

}

namespace game::gfx {

enum Opcode : u8 {
    LoadVertices = 0x01,
    BranchZ = 0x04,
    Triangle = 0x05,
    TwoTriangles = 0x06,
    Quad = 0x07,
    UseTexture = 0xD7,
    SetGeometry = 0xD9,
    LoadMatrix = 0xDA,
    MoveWord = 0xDB,
    MoveMemory = 0xDC,
    LoadMicrocode = 0xDD,
    CallList = 0xDE,
    EndList = 0xDF,
    JumpUnless = 0xE0,  // the files' own: unless a condition holds
    FirstHalf = 0xE1,   // of a branch or a textured rectangle
    SetHighModes = 0xE3,
    TexturedRectangle = 0xE4,
    SyncLoad = 0xE6,
    Sync = 0xE7,
    FullSync = 0xE9,
    SetScissor = 0xED,
    SetDepth = 0xEE,
    SetModes = 0xEF,
    LoadPalette = 0xF0,
    SecondHalf = 0xF1,
    SetTileSize = 0xF2,
    LoadTile = 0xF4,
    SetTile = 0xF5,
    Fill = 0xF6,
    SetFillColour = 0xF7,
    SetFogColour = 0xF8,
    SetColour = 0xFA,
    SetCombiner = 0xFC,
    SetImage = 0xFD,
    SetDepthImage = 0xFE,
    SetColourImage = 0xFF,
};

constexpr GraphicsCommand command(Opcode opcode, u32 bits = 0, u32 low = 0) { return {u32(opcode) << 24 | bits, low}; }
constexpr u32 physical(Ptr<void> place) { return place.address & 0x1FFFFFFF; }

// Lists name places by their low 24 bits; above them stands a segment.
constexpr Ptr<void> place_of(u32 word) { return Ptr<void>(memory_start | (word & 0xFFFFFF)); }

constexpr u32 pair(s32 high, s32 low) { return u32(high) << 16 | u16(low); }
constexpr u32 corner(s32 x, s32 y) { return u32(x & 0x3FF) << 14 | u32(y & 0x3FF) << 2; }

// Lists.
constexpr GraphicsCommand call(Ptr<GraphicsCommand> list) { return command(CallList, 0, list.address); }
constexpr GraphicsCommand end = command(EndList), sync = command(Sync), sync_load = command(SyncLoad);
constexpr GraphicsCommand full_sync = command(FullSync);
constexpr GraphicsCommand whole_addresses = command(MoveWord, 6 << 16);  // segment 0 begins at 0

// Where it is drawn. The last column and line belong to what is filled, but not to a scissor.
constexpr GraphicsCommand set_depth_image(Ptr<void> image) { return command(SetDepthImage, 0, physical(image)); }
constexpr GraphicsCommand set_colour_image(Ptr<void> image, s32 width)
{
    return command(SetColourImage, u32(PixelSize::Bits16) << 19 | u32(width - 1), physical(image));
}
constexpr GraphicsCommand set_scissor(s32 left, s32 top, s32 right, s32 bottom)
{
    return command(SetScissor, corner(left, top), corner(right, bottom));
}
constexpr GraphicsCommand fill(s32 left, s32 top, s32 right, s32 bottom)
{
    return command(Fill, corner(right, bottom), corner(left, top));
}

// Colours are red, green, blue and alpha; the one that fills is two pixels.
constexpr GraphicsCommand set_fill_colour(u32 pixels) { return command(SetFillColour, 0, pixels); }
constexpr GraphicsCommand set_fog_colour(u32 colour) { return command(SetFogColour, 0, colour); }
constexpr GraphicsCommand set_colour(u32 colour) { return command(SetColour, 0, colour); }
constexpr GraphicsCommand set_depth(u16 depth) { return command(SetDepth, 0, pair(depth, 0)); }

// How pixels are made.
enum PixelMode : u32 {
    NoDither = 0xF0,
    Filtered = 0x2000,
    WithPalette = 0x8000,
    InPerspective = 0x80000,
    TwoCycles = 0x100000,
    Filling = 0x300000,
};
// How they meet the picture.
enum RenderMode : u32 {
    FixedDepth = 0x4,
    TestsDepth = 0x10,
    WritesDepth = 0x20,
    BehindSolids = 0x800,
    OnSurface = 0xC00,
    Blended = 0x00504240,
    SolidInFog = 0xC8112048,
    BlendedInFog = 0xC8104240,
};
constexpr GraphicsCommand set_modes(u32 pixel_modes, u32 render_modes) { return command(SetModes, pixel_modes, render_modes); }

constexpr GraphicsCommand set_two_mode_bits(u32 lowest, u32 bits)
{
    return command(SetHighModes, (30 - lowest) << 8 | 1, bits);
}
constexpr GraphicsCommand set_cycle(u32 cycle) { return set_two_mode_bits(20, cycle); }
constexpr GraphicsCommand set_texture_filter(u32 filter) { return set_two_mode_bits(12, filter); }
constexpr GraphicsCommand set_colour_dither(u32 dither) { return set_two_mode_bits(6, dither); }

// What a cycle of the combiner makes its colour or its alpha of: one source, or the product of two.
enum Source : u32 { FirstCycle = 0, Texel = 1, Colour = 3, Shade = 4, Nothing = 31 };
struct Product {
    u32 first, second, added;

    constexpr Product(Source only) : first(Nothing), second(Nothing), added(only) {}
    constexpr Product(Source first, Source second) : first(first), second(second), added(Nothing) {}
};
constexpr GraphicsCommand set_combiner(Product colour, Product alpha, Product last_colour, Product last_alpha)
{
    constexpr u32 nothing_subtracted = 0xFF007038;
    return command(SetCombiner,
                   (colour.first & 15) << 20 | colour.second << 15 | (alpha.first & 7) << 12 | (alpha.second & 7) << 9 |
                       (last_colour.first & 15) << 5 | last_colour.second,
                   nothing_subtracted | (last_alpha.first & 7) << 21 | (last_alpha.second & 7) << 18 |
                       (colour.added & 7) << 15 | (alpha.added & 7) << 9 | (last_colour.added & 7) << 6 |
                       (last_alpha.added & 7));
}
constexpr GraphicsCommand set_combiner(Product both) { return set_combiner(both, both, both, both); }

// Textures. A tile tells how an image lies in the texture memory; its lines are counted in eight bytes.
constexpr u32 drawing_tile = 0, loading_tile = 7;
constexpr u32 clamped = 2 << 8;  // else an edge holds how many bits of a coordinate count, from bit 4 on
constexpr u32 pixel_kind(PixelFormat format, PixelSize size) { return u32(format) << 21 | u32(size) << 19; }
constexpr GraphicsCommand set_image(Ptr<void> pixels, u32 kind, s32 width)
{
    return command(SetImage, kind | u32(width - 1), physical(pixels));
}
constexpr GraphicsCommand set_tile(u32 tile, u32 kind, s32 line, u32 place, u32 edge_s, u32 edge_t)
{
    return command(SetTile, kind | u32(line) << 9 | place, tile << 24 | edge_t << 10 | edge_s);
}
constexpr GraphicsCommand load_tile(s32 width, s32 height)
{
    return command(LoadTile, 0, loading_tile << 24 | corner(width - 1, height - 1));
}
constexpr GraphicsCommand set_tile_size(s32 width, s32 height)
{
    return command(SetTileSize, 0, drawing_tile << 24 | corner(width - 1, height - 1));
}
constexpr GraphicsCommand load_palette(s32 colours)
{
    return command(LoadPalette, 0, loading_tile << 24 | corner(colours - 1, 0));
}
constexpr GraphicsCommand use_texture(bool used) { return command(UseTexture, u32(used) << 1, 0xFFFFFFFF); }

// From texel s, t on, in steps of whole texels. Right and bottom don't belong to it.
constexpr std::array<GraphicsCommand, 3> textured_rectangle(s32 left, s32 top, s32 right, s32 bottom, s32 s, s32 t, s32 step_s,
                                                            s32 step_t)
{
    return {command(TexturedRectangle, corner(right, bottom), corner(left, top)), command(FirstHalf, 0, pair(s * 32, t * 32)),
            command(SecondHalf, 0, pair(step_s * 1024, step_t * 1024))};
}

// Triangles.
enum Geometry : u32 { Depth = 0x1, Shaded = 0x200004, CullsBacks = 0x400, Fog = 0x10000, Lit = 0x20000 };
constexpr GraphicsCommand set_geometry(u32 modes) { return command(SetGeometry, 0, modes); }
constexpr GraphicsCommand add_geometry(u32 modes) { return command(SetGeometry, 0xFFFFFF, modes); }
constexpr GraphicsCommand set_fog(s32 factor, s32 offset) { return command(MoveWord, 8 << 16, pair(factor, offset)); }
constexpr GraphicsCommand load_viewport(Ptr<void> viewport) { return command(MoveMemory, 0x080008, physical(viewport)); }

// One light, which stands eight bytes behind the ambient one.
constexpr std::array<GraphicsCommand, 3> load_lights(Ptr<void> ambient)
{
    return {command(MoveWord, 2 << 16, 24), command(MoveMemory, 0x08060A, physical(ambient) + 8),
            command(MoveMemory, 0x08090A, physical(ambient))};
}

constexpr u32 vertex_places = 32;
constexpr GraphicsCommand load_vertices(u32 address, u32 count)
{
    return command(LoadVertices, count << 12 | count << 1, address);
}
constexpr u32 corners(u32 a, u32 b, u32 c) { return a << 17 | b << 9 | c << 1; }
constexpr GraphicsCommand triangle(u32 corners) { return command(Triangle, corners); }
constexpr GraphicsCommand triangles(u32 first, u32 second) { return command(TwoTriangles, first, second); }

}
