/*
 * Draws a workload piece by piece and puts the pixels into the console's memory, and in the other
 * direction finds out what was written over them there. drawInPlace draws the pairs added since
 * its last call, records a readback of the rows that each has touched, and writes the bytes to
 * memory once the worker is done. uploadRam decodes a whole picture from memory into pooled
 * textures and counts its changed pixels. Both use the same transfer for an address, so what was
 * read back here doesn't count as a change there.
 */
#include "renderer/draw/targets/memory_renderer.h"

#include "renderer/record/framebuffers/in_place.h"

namespace Vantor {

// Rows that are on their way into memory.
struct MemoryRenderer::Part {
    std::unique_ptr<rhi::RenderBuffer> pixels;
    u32 address, bytes;
};

MemoryRenderer::MemoryRenderer(RenderResources& resources, const Rdram& memory)
    : resources(resources), memory(memory), renderer(resources), worker(resources.device)
{}

void MemoryRenderer::readBack(std::vector<Part>& parts, const Framebuffer& framebuffer, RenderTarget::Kind kind, u8 fmt,
                              const FixedRect& area)
{
    if (!area.hasArea()) return;
    // Negative edges are raised to 0 before the cast, since -3 would become a huge row number.
    // What lies below the picture is cut off, and an area wholly outside leaves no rows.
    const PixelRows rows{fmt, framebuffer.siz, framebuffer.width, u32(std::max(area.floorTop(), 0)),
                         std::min(framebuffer.height, u32(std::max(area.ceilBottom(), 0)))};
    if (rows.first >= rows.end) return;
    // Of a picture with a single row, what lies beyond its last pixel belongs to something else.
    const u32 width = rows.end > 1 ? rows.width : std::min(rows.width, u32(area.ceilRight()));
    RenderTarget& target = renderer.images.targetOf(framebuffer, kind);
    // The seed rises with each readback, so the dither noise differs from one to the next.
    auto pixels = transfers[framebuffer.addressStart].recordReadback(worker, resources.library, target, rows,
                                                                     {framebuffer.bestDitherPattern(), readbacks++});
    if (!pixels) return;
    // The last row is counted only up to width, the others in full. For a single row of which 40
    // pixels were drawn, that is just the bytes of those 40, though the buffer holds the whole
    // row.
    parts.push_back({std::move(pixels), framebuffer.addressStart + u32(rows.offset()),
                     (rows.end - rows.first - 1) * rows.rowBytes() + framebuffer.widthBytes(width)});
}

void MemoryRenderer::drawInPlace(Workload& workload, u32 end, const EmulatorConfiguration& choice)
{
    // A new workload starts again at pair 0. It is also the moment to drop the transfers, with
    // their GPU buffers, of addresses that no longer have a framebuffer.
    if (std::exchange(workloadId, workload.id) != workload.id) {
        drawnPairs = 0;
        std::erase_if(transfers, [&](const auto& entry) { return !renderer.images.framebuffers.get(entry.first); });
    }
    // end is a position and not a count: calls with 3 and then 5 draw pairs 0 to 2, then 3 and 4.
    // A repeated end draws nothing. The position advances even when the draw below fails, so those
    // pairs aren't tried again.
    const u32 first = std::exchange(drawnPairs, end);
    if (first >= end) return;
    copyBackgrounds(memory, workload, first, end);
    resources.textures.add(workload);
    const DrawSettings settings{.postBlendNoise = choice.postBlendNoise,
                                .postBlendNoiseNegative = choice.postBlendNoiseNegative,
                                .firstPair = first,
                                .endPair = end};
    if (!renderer.draw(workload, settings)) return;

    std::vector<Part> parts;
    {
        // The scope has a block of its own so that the worker has finished before the buffers are
        // mapped below.
        const RenderWorkerScope scope(worker);
        for (u32 i = first; i < end; ++i) {
            const FramebufferPair& pair = workload.framebufferPairs[i];
            Framebuffer* const color = renderer.images.framebuffers.get(pair.colorImage.address);
            Framebuffer* const depth = renderer.images.framebuffers.get(pair.depthImage);
            // A pair that clears depth does so by drawing to the depth buffer as its color image.
            // Its pixels are then in the depth target, and must be encoded as depth.
            if (pair.clearsDepth && color) readBack(parts, *color, RenderTarget::Depth, Depth, pair.drawColorArea);
            else if (color) readBack(parts, *color, RenderTarget::Color, pair.colorImage.fmt, pair.drawColorArea);
            if (pair.writesDepth && depth) readBack(parts, *depth, RenderTarget::Depth, Depth, pair.drawDepthArea);
        }
    }
    if (resources.device.lost()) return;  // then nobody has filled them
    // The order is that of the pairs, so where pictures overlap in memory, the bytes of the later
    // one remain.
    for (const Part& part : parts)
        memory.write(part.address, std::span(static_cast<const u8*>(part.pixels->map()), part.bytes));
}

WorkloadSink::RamUpload MemoryRenderer::uploadRam(const Workload& workload, const Framebuffer& framebuffer)
{
    const PixelRows rows{framebuffer.lastWriteFmt, framebuffer.siz, framebuffer.width, 0, framebuffer.maxHeight};
    const std::vector<u8> pixels = toConsoleOrder(memory.bytes(framebuffer.addressStart, u32(rows.bytes())));
    const RenderWorkerScope scope(worker);
    const WrittenPixels::Picture picture = resources.writtenPixels.add(resources.device, workload.id, rows.fmt == Depth,
                                                                       rows.width, rows.end, resources.library.usesHDR);
    if (!picture.textures) return {0, 0};
    const u32 changed =
        transfers[framebuffer.addressStart].upload(worker, resources.library, *picture.textures, rows, pixels, true);
    // Textures without a changed pixel are not passed on: the id is 0, and nothing needs to be
    // drawn over the target.
    return {changed, changed ? picture.textures->id : 0};
}

}
