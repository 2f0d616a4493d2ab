// Moves pixels between the console's memory and the GPU, for one of the console's images.
#pragma once

#include "renderer/draw/targets/render_target.h"
#include "renderer/draw/targets/resource_pool.h"
#include "renderer/record/textures/images.h"

namespace Vantor {

// Whole rows of pixels, as the console lays them out: the highest byte first.
struct PixelRows {
    u32 fmt, siz;  // Format and PixelSize
    u32 width;
    u32 first, end;

    u32 rowBytes() const { return width << siz >> 1; }
    u64 bytes() const { return u64(end - first) * rowBytes(); }
    u64 offset() const { return u64(first) * rowBytes(); }
};

// The PC holds the console's words in its own order.
std::vector<u8> toConsoleOrder(std::span<const u8> memory);

struct Dither {
    u32 pattern = 3;  // none
    u32 seed = 0;
};

class FramebufferTransfer {
public:
    // Decodes pixels into textures, which copyFromRam draws over the render target. Gives how many differ from those that were
    // last uploaded or read back, if that is wanted and known; otherwise all count. To count them, the worker runs its list and
    // begins it anew. 0: there is nothing to draw.
    u32 upload(RenderWorker& worker, const ShaderLibrary& library, PooledTextures& changes, const PixelRows& rows,
               std::span<const u8> pixels, bool countsChanges);

    // The rows stand in the buffer once the worker has run its list. Null when there are none, or no room for them.
    std::unique_ptr<rhi::RenderBuffer> recordReadback(RenderWorker& worker, const ShaderLibrary& library, RenderTarget& target,
                                                      const PixelRows& rows, const Dither& dither);

private:
    bool makeRoom(RenderWorker& worker, u64 size);
    u32 countChanges(RenderWorker& worker, const std::shared_ptr<rhi::RenderBuffer>& count);

    std::shared_ptr<rhi::RenderBuffer> known;  // the image's pixels, as far as they were uploaded or read back
};

}
