/*
 * Adds up the work of copying a workload's pictures and saves the memory beneath them. Both take
 * one row count for the whole workload, the lowest edge that a pair reaches, so the cost and the
 * saved bytes follow the same rows. The saved bytes go into the workload's ramCopies under the
 * pair's index.
 */
#include "renderer/record/framebuffers/in_place.h"

#include "renderer/record/limits.h"

namespace Vantor {

// The first pair that draws into a picture loads all rows that the workload needs of it.
static u32 mostRows(const Workload& workload)
{
    s32 rows = 0;
    for (const FramebufferPair& pair : workload.framebufferPairs)
        for (const FixedRect& area : {pair.drawColorArea, pair.viewportArea})
            if (area.hasArea()) rows = std::max(rows, area.ceilBottom());
    return u32(rows);
}

// Depth has 16 bits a pixel and the colour image's width. The 0 for a pair without depth makes
// copyBackgrounds skip it.
static u32 depthRowBytes(const FramebufferPair& pair)
{
    return pair.readsDepth || pair.writesDepth ? pair.colorImage.width * u32(sizeof(u16)) : 0;
}

u64 costInPlace(const Workload& workload)
{
    const u64 rows = mostRows(workload);
    u64 cost = 0;
    for (const FramebufferPair& pair : workload.framebufferPairs)
        cost += costOfCopy(rows * (pair.colorImage.rowBytes() + depthRowBytes(pair)));
    return cost;
}

void copyBackgrounds(const Rdram& rdram, Workload& workload, u32 firstPair, u32 endPair)
{
    const u32 rows = mostRows(workload);
    for (u32 i = firstPair; i < endPair; ++i) {
        const FramebufferPair& pair = workload.framebufferPairs[i];
        const auto copy = [&](u32 address, u32 rowBytes) {
            if (rowBytes) workload.ramCopies.append(i, address, rdram.bytesUpTo(address, rows * rowBytes));
        };
        copy(pair.colorImage.address, pair.colorImage.rowBytes());
        copy(pair.depthImage, depthRowBytes(pair));
    }
}

}
