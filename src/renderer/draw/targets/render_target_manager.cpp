/*
 * Keeps render targets in two maps, one for those in use and one for those that wait to be
 * destroyed. Before get makes a target it looks among the waiting ones, so a picture to which the
 * game returns still has its contents.
 */
#include "renderer/draw/targets/render_target_manager.h"

#include <algorithm>

namespace Vantor {

RenderTarget& RenderTargetManager::get(const RenderTargetKey& key)
{
    std::unique_ptr<RenderTarget>& target = targets[key];
    if (!target) {
        if (auto old = retired.extract(key)) target = std::move(old.mapped().target);
        else target = std::make_unique<RenderTarget>(key.address, key.usage, multisampling, usesHDR);
    }
    return *target;
}

void RenderTargetManager::destroyUnused(std::span<const u32> addresses, u64 workload)
{
    for (auto place = targets.begin(); place != targets.end();) {
        // The loop steps on first, because erasing makes this iterator invalid.
        const auto entry = place++;
        if (!std::ranges::count(addresses, entry->first.address)) continue;
        retired[entry->first] = {std::move(entry->second), workload};
        targets.erase(entry);
    }
}

void RenderTargetManager::destroyOlderThan(u64 workload, u64 maxAge)
{
    // With a maxAge of 10, a target retired in workload 100 goes when workload is 110.
    std::erase_if(retired, [&](const auto& entry) { return workload - entry.second.workload >= maxAge; });
}

void RenderTargetManager::destroyAll()
{
    targets.clear();
    retired.clear();
}

}
