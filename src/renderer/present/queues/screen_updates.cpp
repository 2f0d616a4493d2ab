/*
 * Compares what the video interface shows with the retrace before, and gives a picture when there
 * is something new for the window. Each workload goes through findPicture, which keeps what it
 * found on the screen in newest; the retraces in update then use it to tell whether a standing
 * picture was drawn again, or to show it ahead of time.
 */
#include "renderer/present/queues/screen_updates.h"

#include "renderer/record/hash.h"

#include <unordered_set>

namespace Vantor {

std::optional<VI> ScreenUpdates::update(const VI& vi, std::span<const u8> memory, PresentationMode mode)
{
    const std::optional<VI> picture = findNew(vi, memory, mode);
    standing = picture ? 0 : standing + 1;
    return picture;
}

std::optional<VI> ScreenUpdates::findNew(const VI& vi, std::span<const u8> memory, PresentationMode mode)
{
    const bool hasChanged = vi.differs(std::exchange(current, vi));
    const bool wasBlack = std::exchange(isBlack, !vi.showsPicture());
    // Black is given once. While it lasts, the history, the retrace count and the memory's hash
    // stay as they were.
    if (isBlack) return wasBlack ? std::nullopt : std::optional(vi);

    const u64 hashOfMemory = memory.empty() ? 0 : hash(memory);
    const bool isDrawnAnew = std::exchange(memoryHash, hashOfMemory) != hashOfMemory && !memory.empty();
    ++retraces;
    if (hasChanged) history.push(vi, vi.resolution().width);
    // A picture that is replaced at the third retrace after the last change adds a count of 3, and
    // the count starts again from 0.
    if (hasChanged || isDrawnAnew) history.pushFrameVICount(std::exchange(retraces, 0));

    if (wasBlack || isDrawnAnew) return vi;
    const bool isDrawnOnScreen = newest && newest->origin == vi.origin;
    if (mode == PresentationMode::PresentEarly || !(hasChanged || isDrawnOnScreen)) return {};
    const std::optional<VI> ahead = std::exchange(newest, {});
    const bool skips = mode == PresentationMode::SkipBuffering && memory.empty() && ahead && ahead->sameDisplayGeometry(vi);
    return skips ? ahead : vi;
}

std::optional<VI> ScreenUpdates::findPicture(const Workload& workload, const FramebufferManager& framebuffers)
{
    newest.reset();
    if (!current.showsPicture()) return {};
    std::unordered_set<u32> seen;
    for (std::size_t i = workload.framebufferPairs.size(); i-- > 0;) {
        const FramebufferPair& pair = workload.framebufferPairs[i];
        const Image& image = pair.colorImage;
        // From the last pair back to the first, an address is looked at once: when its last pair
        // doesn't qualify, earlier ones don't stand in for it.
        if (!seen.insert(image.address).second || !pair.lacksBlendColorFill()) continue;
        for (const auto& [vi, width] : history.all())
            if (framebuffers.findBestVI(vi) == image.address && width == image.width && vi.pixelSizeShift() == image.siz)
                return standing = 0, newest = vi;
    }
    return {};
}

std::span<const u8> findInMemory(const VI& vi, const Rdram& rdram)
{
    const VI::Size size = vi.resolution();
    if (!vi.showsPicture() || vi.pixelSizeShift() < Bits16) return {};
    // Halved after the shift: at a shift of 2, 320 pixels are 320 * 4 / 2 = 640 bytes a row.
    return rdram.bytes(vi.fbAddress(), (size.width << vi.pixelSizeShift() >> 1) * size.height);
}

}
