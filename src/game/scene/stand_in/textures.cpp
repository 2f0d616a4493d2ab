/*
 * Builds the display-list commands that bring an image or a palette into texture memory. Both
 * loaders write through the loading tile. An image is then described a second time for the drawing
 * tile, because the kind it is loaded as can differ from the kind it is drawn as.
 */
#include "game/scene/stand_in/textures.h"

namespace game {

constexpr u32 palette_place = 256;  // the upper half of the texture memory

// A power of two gets its exponent as a mask: 32 texels give 5 << 4 = 80. Other sizes, such as 48,
// are clamped even when the image doesn't end there.
static u32 edge(s32 texels, bool ends)
{
    return ends || !std::has_single_bit(u32(texels)) ? gfx::clamped : u32(std::countr_zero(u32(texels))) << 4;
}

static GraphicsCommand describe_tile(u32 tile, const Pixels& pixels)
{
    const s32 line = pixels.texture_line() / (pixels.size == PixelSize::Bits32 ? 16 : 8);  // 32 bits lie in both halves
    return gfx::set_tile(tile, gfx::pixel_kind(pixels.format, pixels.size), line, 0,
                         edge(pixels.width, pixels.flags & image_ends_in_s),
                         edge(pixels.height, pixels.flags & image_ends_in_t));
}

void load_pixels(const DisplayList& list, Ptr<void> data, const Pixels& pixels)
{
    // Four bits can't be loaded, but two pixels of them at once.
    const Pixels loaded =
        pixels.size == PixelSize::Bits4 ? Pixels{pixels.format, PixelSize::Bits8, pixels.width / 2, pixels.height} : pixels;
    // A four-bit image of 64 by 32 goes in as 32 by 32 of eight bits, the same 1024 bytes, while
    // the drawing tile still gets 64.
    list.add(gfx::set_image(data, gfx::pixel_kind(loaded.format, loaded.size), loaded.width),
             describe_tile(gfx::loading_tile, loaded), gfx::sync_load, gfx::load_tile(loaded.width, loaded.height), gfx::sync,
             describe_tile(gfx::drawing_tile, pixels), gfx::set_tile_size(pixels.width, pixels.height));
}

void load_palette(const DisplayList& list, Ptr<void> colours)
{
    list.add(gfx::set_image(colours, gfx::pixel_kind(PixelFormat::Colour, PixelSize::Bits16), 1),
             gfx::set_tile(gfx::loading_tile, 0, 0, palette_place, 0, 0), gfx::sync_load, gfx::load_palette(256), gfx::sync);
}

}
