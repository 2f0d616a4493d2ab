// Brings draw lists to the GPU. There is one for each device, and it dies with it.
#pragma once

#include "ui/layout/painting/draw_list.h"

#include <map>

namespace zarnui {

class RenderInterface {
public:
    explicit RenderInterface(rhi::RenderDevice& device);

    // The GPU must have finished the commands of the last call.
    void draw(rhi::RenderCommandList& commands, const rhi::RenderFramebuffer& target, std::span<const DrawList* const> lists);

private:
    struct Copy {
        std::unique_ptr<rhi::RenderTexture> texture;  // null when the GPU can't have it
        std::unique_ptr<rhi::RenderDescriptorSet> set;
        uint32_t version = 0;
    };

    bool upload_geometry(std::span<const DrawList* const> lists);
    bool reserve(std::unique_ptr<rhi::RenderBuffer>& buffer, uint64_t size, rhi::BufferUsage usage);
    void upload_texture(rhi::RenderCommandList& commands, const SharedTexture& texture);
    void draw_runs(rhi::RenderCommandList& commands, const DrawList& list, Point window, uint32_t first_vertex,
                   uint32_t first_index);

    rhi::RenderDevice& device;
    std::unique_ptr<rhi::RenderSampler> sampler;
    std::map<rhi::Format, std::unique_ptr<rhi::RenderPipeline>> pipelines;
    std::unique_ptr<rhi::RenderBuffer> vertices, indices;
    std::vector<uint64_t> uploaded_versions;
    const SharedTexture blank;  // something must be bound for plain colours too
    std::map<std::weak_ptr<const Texture>, Copy, std::owner_less<>> copies;
    std::vector<std::unique_ptr<rhi::RenderBuffer>> uploads;
};

}
