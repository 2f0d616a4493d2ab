// What all share that draw on one GPU. It dies with its device.
#pragma once

#include "renderer/draw/pipelines/raster_shader_cache.h"
#include "renderer/draw/targets/written_pixels.h"
#include "renderer/draw/texture_cache.h"

namespace Vantor {

struct RenderResources {
    // Other settings need other resources, and all that was made with these ends before them.
    RenderResources(rhi::RenderDevice& device, const rhi::Multisampling& multisampling, bool usesHDR,
                    bool usesHardwareResolve = true)
        : device(device),
          multisampling(multisampling),
          library(usesHDR, usesHardwareResolve),
          isReady(library.setup(device, multisampling)),
          shaders(device, library, multisampling, !device.capabilities().habits.makesShadersInBackground),
          textures(device, library)
    {}

    rhi::RenderDevice& device;
    const rhi::Multisampling multisampling;
    ShaderLibrary library;
    const bool isReady;  // otherwise the GPU can't draw for the game
    RasterShaderCache shaders;
    TextureCache textures;
    WrittenPixels writtenPixels;
};

}
