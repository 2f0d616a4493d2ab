// Images in the console's memory of which the port makes finer copies. It gets to see them when they are drawn, whatever their
// format and however the game loads them.
#pragma once

#include "guest/memory.h"

#include <array>
#include <vector>

namespace Vantor {

using TexelColor = std::array<u8, 4>;  // red, green, blue, alpha

struct WantedImage {
    struct Part {
        u8 left, top, right, bottom;  // the last texels belong to it
    };

    u32 address = 0, width = 0, height = 0;  // physical; in texels
    u32 bytes = 0;                           // 0 where only those who draw it know its format
    std::vector<Part> parts = {};            // that are shown without their neighbours
    int group = 0;                           // the port's own, and so is the next
    bool isCurved = false;                   // every step in it is a curve that was drawn coarsely
};
using WantedImages = std::vector<WantedImage>;

// A texture that was loaded from such an image: all of it, or what the texture memory has room for. Where an image repeats
// itself, one texture has several places.
struct SeenTexture {
    u64 hash = 0;
    std::size_t image = 0;  // among those that were wanted
    u32 left = 0, top = 0, width = 0, height = 0;
    std::vector<TexelColor> texels = {};  // row by row

    bool isAt(const SeenTexture& other) const { return image == other.image && left == other.left && top == other.top; }
};

}
