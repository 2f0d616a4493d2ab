// Moves pixels between the console's memory and the GPU, for one of the console's images.
#pragma once

#include "renderer/draw/targets/render_target.h"
#include "renderer/draw/targets/resource_pool.h"
#include "renderer/record/textures/images.h"

namespace Vantor {

// Whole rows of pixels, as the console lays them out: the highest byte first.
struct PixelRows {
    uint32_t fmt, siz;  // Format and PixelSize
    uint32_t width;
    uint32_t first, end;

    uint32_t rowBytes() const { return width << siz >> 1; }
    uint64_t bytes() const { return uint64_t(end - first) * rowBytes(); }
    uint64_t offset() const { return uint64_t(first) * rowBytes(); }
};

// The PC holds the console's words in its own order.
std::vector<uint8_t> toConsoleOrder(std::span<const uint8_t> memory);

struct Dither {
    uint32_t pattern = 3;  // none
    uint32_t seed = 0;
};

class FramebufferTransfer {
public:
    // Decodes pixels into textures, which copyFromRam draws over the render target. Gives how many differ from those that were
    // last uploaded or read back, if that is wanted and known; otherwise all count. To count them, the worker runs its list and
    // begins it anew. 0: there is nothing to draw.
    uint32_t upload(RenderWorker& worker, const ShaderLibrary& library, PooledTextures& changes, const PixelRows& rows,
                    std::span<const uint8_t> pixels, bool countsChanges);

    // The rows stand in the buffer once the worker has run its list. Null when there are none, or no room for them.
    std::unique_ptr<rhi::RenderBuffer> recordReadback(RenderWorker& worker, const ShaderLibrary& library, RenderTarget& target,
                                                      const PixelRows& rows, const Dither& dither);

private:
    bool makeRoom(RenderWorker& worker, uint64_t size);
    uint32_t countChanges(RenderWorker& worker, const std::shared_ptr<rhi::RenderBuffer>& count);

    std::shared_ptr<rhi::RenderBuffer> known;  // the image's pixels, as far as they were uploaded or read back
};

}
