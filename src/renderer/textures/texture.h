// A texture on the GPU: one of the game's, or a picture of a pack.
#pragma once

#include "rhi/resources.h"

#include <memory>

namespace Vantor {

// A number for each texture that draws sample. It is never used for another.
uint64_t nextTextureId();

struct Texture {
    const uint64_t id = nextTextureId();
    std::unique_ptr<rhi::RenderTexture> colors;  // null when only its bytes are known, or when the GPU has no such texture

    // Of one that was not decoded: texture memory, for the program and for shaders.
    std::vector<uint8_t> bytes;
    std::unique_ptr<rhi::RenderTexture> tmem;

    // Of a pack's picture.
    uint32_t mipmaps = 1;
    uint64_t memorySize = 0;
};

}
