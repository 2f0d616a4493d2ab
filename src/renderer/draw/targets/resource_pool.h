// Textures that carry what the game's own code wrote into a framebuffer to its render target.
#pragma once

#include "renderer/draw/pipelines/shader_library.h"

#include <deque>

namespace Vantor {

struct PooledTextures {
    u64 id;
    bool isDepth;
    u32 width, height;
    std::unique_ptr<rhi::RenderTexture> values;   // colours or depths
    std::unique_ptr<rhi::RenderTexture> changes;  // 0 where nothing was written
    std::unique_ptr<rhi::RenderDescriptorSet> drawSet, writeSet;
    bool inUse = false;
};

// Only one thread uses a pool. It grows to what is needed between two calls of resetUsage.
class ResourcePool {
    std::deque<PooledTextures> entries;  // their ids count from 1

public:
    // Valid while the pool lives. Null when the GPU has no room.
    PooledTextures* getTextures(rhi::RenderDevice& device, bool isDepth, u32 width, u32 height, bool usesHDR);
    void resetUsage();
};

}
