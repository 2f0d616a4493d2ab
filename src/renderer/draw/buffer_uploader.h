// Brings the arrays of a frame to the GPU.
#pragma once

#include "renderer/draw/worker.h"

#include <algorithm>

namespace Vantor {

// With room to grow, so that most frames need no new buffers.
constexpr u64 capacityFor(u64 size) { return std::max<u64>((size * 3 / 2 + 255) / 256 * 256, 256); }

// An array on the GPU, and the memory through which it gets there.
struct BufferPair {
    std::unique_ptr<rhi::RenderBuffer> uploadBuffer, deviceBuffer;
};

class BufferUploader {
public:
    struct Upload {
        const void* data;
        u64 begin, end;  // the elements that are new
        u64 stride;      // bytes from one element to the next
        u32 usage;       // of the GPU's buffer
        BufferPair* target;
    };

    // Copies the new elements, and makes room for them. False when the GPU has none: then nothing may be drawn with them.
    [[nodiscard]] bool submit(rhi::RenderDevice& device, std::vector<Upload> uploads);

    // What follows on the list finds the new elements in the device's buffers.
    void record(rhi::RenderCommandList& list) const;

private:
    std::vector<Upload> batch;
};

}
