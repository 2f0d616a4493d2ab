// A texture on the GPU: one of the game's, or a picture of a pack.
#pragma once

#include "base/numbers.h"
#include "rhi/resources.h"

#include <memory>

namespace Vantor {

// A number for each texture that draws sample. It is never used for another.
u64 nextTextureId();

struct Texture {
    const u64 id = nextTextureId();
    std::unique_ptr<rhi::RenderTexture> colors;  // null when only its bytes are known, or when the GPU has no such texture

    // Of one that was not decoded: texture memory, for the program and for shaders.
    std::vector<u8> bytes;
    std::unique_ptr<rhi::RenderTexture> tmem;

    // Of a pack's picture.
    u32 mipmaps = 1;
    u64 memorySize = 0;
};

}
