// What the game's own code wrote into pictures, on its way from the thread that records to the one that draws.
#pragma once

#include "renderer/draw/targets/resource_pool.h"

#include <algorithm>
#include <mutex>

namespace Vantor {

class WrittenPixels {
public:
    struct Picture {
        PooledTextures* textures = nullptr;  // null when there is none
        u32 width = 0, height = 0;
        u64 workload = 0;
    };

    // Room for what a workload brings. It stays until that was drawn.
    Picture add(rhi::RenderDevice& device, u64 workload, bool isDepth, u32 width, u32 height, bool usesHDR)
    {
        constexpr u64 most_waiting_workloads = 8;
        const std::lock_guard lock(mutex);
        for (; !pictures.empty() && workload - pictures.front().workload > most_waiting_workloads; pictures.pop_front())
            pictures.front().textures->inUse = false;
        const Picture picture{pool.getTextures(device, isDepth, width, height, usesHDR), width, height, workload};
        if (picture.textures) pictures.push_back(picture);
        return picture;
    }

    Picture find(u64 id)
    {
        const std::lock_guard lock(mutex);
        const auto found = std::ranges::find(pictures, id, [](const Picture& picture) { return picture.textures->id; });
        return found == pictures.end() ? Picture{} : *found;
    }

private:
    std::mutex mutex;
    ResourcePool pool;
    std::deque<Picture> pictures;
};

}
