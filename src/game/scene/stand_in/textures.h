// Brings images into the display processor's texture memory.
#pragma once

#include "game/core/data/model_file.h"
#include "game/core/display_list.h"

namespace game {

struct Pixels {
    PixelFormat format;
    PixelSize size;
    s32 width, height;
    u32 flags = image_ends_in_s | image_ends_in_t;

    s32 line_bytes() const { return width << s32(size) >> 1; }
    // Texture memory is filled in words of 8 bytes, so a line of 20 bytes takes 24.
    s32 texture_line() const { return (line_bytes() + 7) & ~7; }
    // Images with a palette get half the memory. The lower bound of 8 keeps a width of 0 from
    // dividing by zero.
    s32 lines_that_fit() const { return (format == PixelFormat::Palette ? 2048 : 4096) / std::max(texture_line(), 8); }
};

void load_pixels(const DisplayList& list, Ptr<void> data, const Pixels& pixels);
void load_palette(const DisplayList& list, Ptr<void> colours);

}
