// The colours of a texture, as the shader textureDecode.comp finds them on the GPU.
#pragma once

#include "renderer/record/textures/texture_hash.h"
#include "renderer/record/textures/wanted_images.h"

namespace Vantor {

std::vector<TexelColor> decodeTexels(std::span<const u8, Tmem::size> tmem, const TileDescriptor& tile, u32 width, u32 height,
                                     u32 tlut);

}
