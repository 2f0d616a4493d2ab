// Which textures the tiles of a workload's draw calls read, and the descriptor sets with which shaders find them.
//
// Each call binds its own eight. Shaders can also choose among all textures of a workload, in an array; but then GPUs take longer
// for each pixel, and what that saves for each call can't be felt in this game.
#pragma once

#include "renderer/draw/targets/framebuffer_copies.h"

#include <map>

namespace Vantor {

class TileTextures {
    using Key = std::array<u64, tilesPerCall>;  // the texture's number, then four bits for the sampler

    struct Source {
        const rhi::RenderTexture* texture;  // null when there is none: what needs it can't be drawn
        u64 id;
    };
    struct Set {
        std::unique_ptr<rhi::RenderDescriptorSet> set;
        u64 lastUsed;
    };

    rhi::RenderDevice& device;
    const ShaderLibrary& library;
    std::unique_ptr<rhi::RenderTexture> blank;
    std::vector<Source> sources;  // of the tiles
    std::vector<std::shared_ptr<const Texture>> held;
    std::map<Key, Set> sets;
    u64 frame = 0;

    void createBlank(rhi::RenderCommandList& list);
    Source useCopy(const DrawCallTile& tile, const FramebufferCopy& copy, GPUTile& gpuTile) const;
    Source useReplacement(const DrawCallTile& tile, const Replacement& replacement, GPUTile& gpuTile);
    Source useTexture(const DrawCallTile& tile, TextureCache& cache, GPUTile& gpuTile);
    const rhi::RenderSampler& samplerOf(u32 number) const;

public:
    TileTextures(rhi::RenderDevice& device, const ShaderLibrary& library) : device(device), library(library) {}

    // For each workload. The textures live until the next one.
    void prepare(RenderWorker& worker, const Workload& workload, TextureCache& cache, const FramebufferCopies& copies);

    // Null when the call samples something that the GPU doesn't have.
    const rhi::RenderDescriptorSet* findSet(const Workload& workload, const DrawCall& call);

    std::vector<GPUTile> gpuTiles;
    std::vector<std::array<u8, Tmem::size>> tmemPool;  // what shaders read as the console does
};

}
