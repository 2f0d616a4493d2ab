// What the console's rasteriser makes of a pixel, in plain C++ and step by step as its manuals tell it. The shaders must agree.
#pragma once

#include "renderer/shaders/parts/records.h"

#include <optional>
#include <vector>

namespace judge {

using Color = std::array<double, 4>;

struct Picture {
    int width, height;
    std::vector<std::array<uint8_t, 4>> texels;
};

// The judge knows only tiles with a texel for each of the console's.
struct Tile {
    Vantor::RDPTile tile;
    const Picture* picture;
    Vantor::GPUTile gpu{{1, 1}, {1, 1}, {}, {~0u, ~0u}, {}, 0, 0, 0, {}};
};

struct DrawCall {
    Vantor::RenderParams state;
    Vantor::RDPParams parameters;
    std::vector<Tile> tiles;
};

// What a triangle brings to a pixel, and what is there before.
struct Pixel {
    Color shade;
    std::array<double, 2> texcoord, stepX, stepY;  // in texels, and from one pixel to the next
    double depth;
    Color memory;
    double memoryDepth;
};

// Nothing when the pixel stays as it is.
std::optional<Color> draw(const DrawCall& call, const Pixel& pixel);

}
