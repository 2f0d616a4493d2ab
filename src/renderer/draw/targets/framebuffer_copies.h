// Copies of what was drawn, for draws that use it as a texture.
#pragma once

#include "renderer/draw/targets/render_target.h"
#include "renderer/draw/texture_cache.h"
#include "renderer/record/framebuffers/framebuffers.h"

namespace Vantor {

struct FramebufferCopy {
    u64 textureId = 0;
    std::unique_ptr<rhi::RenderTexture> texture;  // may be larger than the copy; null when there is none
    u32 left = 0, top = 0;                        // in the render target
    u32 width = 0, height = 0;
    float sampleScale = 1;  // from its own pixels to those of the copy that it was made of
    u32 ditherPattern = 0;

    // How the console's texels are found in it.
    bool scalesLeft = true;
    std::array<u32, 2> texelShift{0, 0}, texelMask{~0u, ~0u};
};

// The recorder names copies by numbers, and uses a number again when nothing needs the old copy any more.
class FramebufferCopies {
    std::unordered_map<u64, FramebufferCopy> copies;
    std::unique_ptr<rhi::RenderTexture> noPalette;

    void makeRoom(RenderWorker& worker, FramebufferCopy& copy, bool usesHDR);

public:
    const FramebufferCopy* find(u64 id) const;

    // Before the workload is drawn, so that it is known how large its copies will be.
    void prepare(RenderWorker& worker, const TileCopy& operation, const Float2& scale, bool usesHDR);
    void prepare(RenderWorker& worker, const Reinterpretation& operation, bool usesHDR);

    void record(RenderWorker& worker, const ShaderLibrary& library, const TileCopy& operation, RenderTarget& source);
    // The counter gives each of them other noise.
    void record(RenderWorker& worker, const ShaderLibrary& library, const Reinterpretation& operation,
                const std::shared_ptr<const Texture>& palette, u64 operationCounter);
};

}
