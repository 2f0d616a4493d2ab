#include "renderer/present/queues/write_watch.h"

namespace Vantor {

std::span<const u8> WriteWatch::bytesOf(const Framebuffer* picture, const VI& vi) const
{
    if (!picture || !vi.showsPicture() || picture->width != vi.resolution().width || picture->siz != vi.pixelSizeShift())
        return {};
    return memory.bytes(picture->addressStart, picture->widthBytes(picture->width) * picture->maxHeight);
}

void WriteWatch::noteDrawn(const Workload& workload, FramebufferManager& framebuffers, const VI& vi)
{
    constexpr std::size_t most_pictures = 8;  // no game shows so many in turn
    for (const FramebufferPair& pair : workload.framebufferPairs) known.erase(pair.colorImage.address);
    if (known.size() == most_pictures) known.clear();
    for (const FramebufferPair& pair : workload.framebufferPairs) {
        const std::span<const u8> bytes = bytesOf(framebuffers.get(pair.colorImage.address), vi);
        if (!bytes.empty() && !pair.clearsDepth && known.size() < most_pictures)
            known.try_emplace(pair.colorImage.address, bytes.begin(), bytes.end());
    }
}

static bool mostlyDiffer(std::span<const u8> a, std::span<const u8> b)
{
    std::size_t different = 0;
    for (std::size_t i = 0; i < a.size(); ++i) different += a[i] != b[i];
    return different >= a.size() / 4;
}

std::optional<OverwrittenPicture> WriteWatch::findWrites(FramebufferManager& framebuffers, const VI& vi)
{
    const u32 address = framebuffers.findBestVI(vi);
    const Framebuffer* const picture = framebuffers.get(address);
    const std::span<const u8> now = bytesOf(picture, vi);
    const auto entry = known.find(address);
    if (entry == known.end() || entry->second.size() != now.size() || std::ranges::equal(entry->second, now)) return {};

    OverwrittenPicture written{address,
                               {RGBA, picture->siz, picture->width, 0, picture->maxHeight},
                               std::move(entry->second),
                               {now.begin(), now.end()}};
    entry->second = written.after;
    // A new picture has pixels that happen to be like the old bytes, which are not those of the drawn one.
    if (mostlyDiffer(written.before, now)) written.before.clear();
    return written;
}

}
