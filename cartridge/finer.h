// Finer copies of images that lie flat on the screen, where a texel is a whole pixel of the console. The program has them beside
// the cartridge, as texture packs.
#pragma once

#include "cartridge/models/images.h"

namespace cartridge {

constexpr u16 finer_texels = 4;  // for each of the cartridge's, across and down

// Places and sizes are in pixels of the console, of which each has so many texels across and down.
Image smooth(s32 width, s32 height, s32 texels, const Painter& colour_at);

struct FinerImage {
    Image image;  // as the cartridge has it
    Image finer;  // in colours of 32 bits
};

// A static variable beside the subject that puts the images. Those of one name become one pack, which the program takes when the
// player wants it.
class FinerPack {
public:
    const char* const name;
    std::vector<FinerImage> (*const make)();

    FinerPack(const char* name, std::vector<FinerImage> (*make)());
    FinerPack(const FinerPack&) = delete;
};
const std::vector<const FinerPack*>& finer_packs();

}
