// Finds the render target of each of the console's images.
#pragma once

#include "renderer/draw/targets/render_target.h"

#include <compare>
#include <map>

namespace Vantor {

struct RenderTargetKey {
    u32 address = 0, width = 0, siz = 0;
    RenderTarget::Kind usage{};

    auto operator<=>(const RenderTargetKey&) const = default;
};

// Whoever shares a manager between threads locks it.
class RenderTargetManager {
    struct Retired {
        std::unique_ptr<RenderTarget> target;
        u64 workload;
    };
    std::map<RenderTargetKey, std::unique_ptr<RenderTarget>> targets;
    std::map<RenderTargetKey, Retired> retired;

public:
    // For targets that are made from now on.
    rhi::Multisampling multisampling;
    bool usesHDR = false;

    RenderTarget& get(const RenderTargetKey& key);

    // The targets of images that are gone wait for a while, since the game may draw there again.
    void destroyUnused(std::span<const u32> addresses, u64 workload);
    void destroyOlderThan(u64 workload, u64 maxAge);
    void destroyAll();
    std::size_t count() const { return targets.size(); }
};

}
