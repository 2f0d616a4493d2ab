// Makes pictures four times as wide and high, with smooth edges.
#pragma once

#include "renderer/record/textures/wanted_images.h"

namespace dravik {

struct Picture {
    u32 width, height;
    std::vector<Vantor::TexelColor> texels;  // row by row

    Picture(u32 width, u32 height) : Picture(width, height, std::vector<Vantor::TexelColor>(std::size_t(width) * height)) {}
    Picture(u32 width, u32 height, std::vector<Vantor::TexelColor> texels)
        : width(width), height(height), texels(std::move(texels))
    {}

    Vantor::TexelColor& at(u32 x, u32 y) { return texels[std::size_t(y) * width + x]; }
    const Vantor::TexelColor& at(u32 x, u32 y) const { return texels[std::size_t(y) * width + x]; }
    Picture cut(u32 left, u32 top, u32 wide, u32 high) const;  // what lies outside is like the nearest edge
    void paste(const Picture& part, u32 left, u32 top);        // what lies outside is left out
};

constexpr u32 upscale_factor = 4;
enum class Steps { Details, Curves };  // what those of a texel are meant as
Picture upscale(const Picture& picture, Steps steps_are = Steps::Details);

}
