#include "renderer/present/screen_updates.h"

#include "renderer/record/hash.h"

#include <unordered_set>

namespace Vantor {

bool ScreenUpdates::update(const VI& vi, std::span<const u8> memory)
{
    const bool hasChanged = vi.differs(current);
    current = vi;
    if (!vi.visible()) return !std::exchange(isBlack, true);
    if (hasChanged) {
        history.push(vi, vi.resolution().width);
        history.pushFrameVICount(std::exchange(retraces, 0) + 1);
    } else ++retraces;

    const u64 hashOfMemory = memory.empty() ? 0 : hash(memory);
    const bool isDrawnAnew = std::exchange(memoryHash, hashOfMemory) != hashOfMemory && !memory.empty();
    return std::exchange(isBlack, false) || isDrawnAnew;
}

const VI* ScreenUpdates::findPicture(const Workload& workload, const FramebufferManager& framebuffers) const
{
    if (!current.visible()) return nullptr;
    std::unordered_set<u32> seen;
    for (std::size_t i = workload.framebufferPairs.size(); i-- > 0;) {
        const FramebufferPair& pair = workload.framebufferPairs[i];
        const Image& image = pair.colorImage;
        if (!seen.insert(image.address).second || !pair.lacksBlendColorFill()) continue;
        for (const auto& [vi, width] : history.all())
            if (framebuffers.findBestVI(vi) == image.address && width == image.width && vi.pixelSizeShift() == image.siz)
                return &vi;
    }
    return nullptr;
}

std::span<const u8> findInMemory(const VI& vi, const FramebufferManager& framebuffers, const Rdram& rdram)
{
    const VI::Size size = vi.resolution();
    if (!vi.visible() || vi.pixelSizeShift() < Bits16 || framebuffers.contains(framebuffers.findBestVI(vi))) return {};
    return rdram.bytes(vi.fbAddress(), (size.width << vi.pixelSizeShift() >> 1) * size.height);
}

}
