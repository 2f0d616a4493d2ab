// What a tree looks like: triangles in the window's pixels.
#pragma once

#include "rhi/image_files.h"
#include "ui/layout/boxes/properties.h"

namespace zarnui {

// The GPU has a copy for as long as anybody holds it.
struct Texture {
    enum Kind : uint32_t { Straight, Premultiplied, Coverage };

    rhi::Image image;
    Kind kind = Straight;
    uint32_t version = 0;  // grows when the texels change

    Point size() const { return {float(image.width), float(image.height)}; }
};
using SharedTexture = std::shared_ptr<const Texture>;

struct Vertex {
    Point position;
    Color color;
    Point texel{-1, -1};  // from 0 to 1; negative: the colour alone, whatever the texture is
};

struct DrawList {
    struct Run {
        SharedTexture texture;
        Rect scissor;
        uint32_t first_index;  // it ends where the next begins
    };

    std::vector<Vertex> vertices;
    std::vector<uint32_t> indices;
    std::vector<Run> runs;
    uint64_t version = 0;  // no two paintings have the same
};

}
