// The shapes of letters, as much of each pixel as they cover.
#pragma once

#include "cartridge/models/images.h"

namespace cartridge {

// Places count from the start of the baseline; y runs down.
struct Shape {
    s32 left = 0, top = 0, width = 0, height = 0;
    std::vector<f32> cover{};
    s32 advance = 0;  // where the next letter starts

    f32 at(s32 x, s32 y) const;               // 0 outside
    f32 near(s32 x, s32 y, s32 reach) const;  // the same for the shape with a rim

    Shape stretched(f32 start, f32 factor) const;  // to the right, from its origin on

    // With its ink in the middle of an image, and black where the rim is.
    Image centred(u16 image_width, u16 image_height, s32 rim) const;
    f32 around_middle(f32 x, f32 y) const;
};

struct LetterStyle {
    s32 size;    // of the letters' square, in pixels; a capital takes three quarters
    s32 weight;  // 400 is regular, 900 black
    bool italic = false;
};

// Each by itself, or as one word. Stems and bars lie on whole pixels.
std::vector<Shape> letter_shapes(std::string_view letters, const LetterStyle& style);
Shape word_shape(std::string_view word, const LetterStyle& style, s32 spacing = 1);

// A display of seven bars. Each of its digits lies within its 8, with a margin at either side.
struct Display {
    s32 width, height, bar, margin = 1;
};
Shape display_shape(char character, const Display& display);  // a digit, a dash, a colon or a point

}
