// Colours, and images that are painted with them.
#pragma once

#include "cartridge/data.h"
#include "game/core/data/model_file.h"

#include <functional>

namespace cartridge {

using game::PixelFormat;
using game::PixelSize;

struct Colour {
    f32 red = 1, green = 1, blue = 1, alpha = 1;  // 0 to 1

    friend Colour operator*(const Colour& colour, f32 light)
    {
        return {colour.red * light, colour.green * light, colour.blue * light, colour.alpha};
    }
    u32 word() const;   // eight bits each
    u16 pixel() const;  // five bits each, and one for alpha
};

constexpr Colour rgb(u32 digits, f32 alpha = 1)
{
    return {f32(digits >> 16) / 255, f32(digits >> 8 & 0xFF) / 255, f32(digits & 0xFF) / 255, alpha};
}
Colour mix(const Colour& from, const Colour& to, f32 part);  // beyond 0 and 1 it stays as it is there

// Models and quads take at most 4 KiB of pixels, or 2 with a palette. Only sides of a power of two repeat.
struct Image {
    u16 width, height;
    PixelFormat format;
    PixelSize pixel_size;
    std::vector<u8> pixels;
    u32 flags = 0;  // image_ends_in_s, image_ends_in_t
    bool bottom_up = false;
    Ptr<u16> palette{};  // where it has one of its own
};

// Asks for the colour at places in pixels, several times for each where the edges shall be smooth. Images without colours
// take the red one. Colours have 16 or 32 bits, intensities 4 or 8, with alpha 8 or 16.
using Painter = std::function<Colour(f32 x, f32 y)>;
Image paint(u16 width, u16 height, PixelFormat format, PixelSize size, const Painter& colour_at, s32 samples_across = 1);

}
