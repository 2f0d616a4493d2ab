// What the inspector looks like, as plain triangles: its windows live on one thread, and another one draws them.
#pragma once

#include "base/numbers.h"
#include "rhi/image_files.h"

#include <imgui.h>

namespace Vantor {

struct OverlayPicture {
    struct Run {
        rhi::Rect scissor;
        u32 firstIndex, count;
    };

    std::vector<ImDrawVert> vertices;
    std::vector<u32> indices;
    std::vector<Run> runs;
    std::shared_ptr<const rhi::Image> letters;
};

// Of the frame that Dear ImGui has finished last.
OverlayPicture copyOverlay(const ImDrawData& drawn, std::shared_ptr<const rhi::Image> letters);
std::shared_ptr<const rhi::Image> copyLetters(ImFontAtlas& fonts);

// Brings it to one GPU.
class OverlayPainter {
    rhi::RenderDevice& device;
    const std::unique_ptr<rhi::RenderSampler> sampler;
    std::unique_ptr<rhi::RenderPipeline> pipeline;
    std::unique_ptr<rhi::RenderBuffer> vertices, indices, upload;
    std::shared_ptr<const rhi::Image> letters;  // that the texture has
    std::unique_ptr<rhi::RenderTexture> texture;
    std::unique_ptr<rhi::RenderDescriptorSet> set;

    bool prepareLetters(rhi::RenderCommandList& list, const std::shared_ptr<const rhi::Image>& wanted);

public:
    explicit OverlayPainter(rhi::RenderDevice& device) : device(device), sampler(device.createSampler({})) {}

    // The GPU must have finished the commands of the last call.
    void draw(rhi::RenderCommandList& list, const rhi::RenderFramebuffer& window, const OverlayPicture& picture);
};

}
