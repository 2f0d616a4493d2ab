// Records work for the GPU and runs it.
#pragma once

#include "rhi/pipelines.h"

#include <algorithm>

namespace rhi {

class RenderSwapChain;

// What is drawn into: as much as both textures have.
struct RenderFramebuffer {
    RenderTexture* color = nullptr;
    RenderTexture* depth = nullptr;
    bool depthReadOnly = false;  // shaders may read the depth texture at the same time

    std::pair<uint32_t, uint32_t> size() const
    {
        const RenderTexture &first = color ? *color : *depth, &second = depth ? *depth : *color;
        return {std::min(first.width, second.width), std::min(first.height, second.height)};
    }
    bool operator==(const RenderFramebuffer&) const = default;
};

struct Viewport {
    float x, y, width, height;
    float minDepth = 0, maxDepth = 1;
};

struct Rect {
    int32_t left, top, right, bottom;  // right and bottom lie outside

    bool operator==(const Rect&) const = default;
};

// A picture in a buffer.
struct Footprint {
    RenderBuffer& buffer;
    uint64_t offset;
    uint32_t width, height;
    uint32_t rowTexels;  // from one row to the next
};

// Who uses a resource next.
enum BarrierStage : uint32_t { Graphics = 1, Compute = 2, Copy = 4, AllStages = 7 };
enum class BufferAccess { Read, Write };

// Belongs to one thread at a time. State that is set holds until it is changed; a list begins without any.
class RenderCommandList {
    Gpu& gpu;
    Owned<VkCommandPool, vkDestroyCommandPool> pool;
    Owned<VkFence, vkDestroyFence> fence;
    VkCommandBuffer commands = nullptr;
    bool running = false;

    std::vector<VkBufferMemoryBarrier2> bufferBarriers;
    std::vector<VkImageMemoryBarrier2> textureBarriers;
    RenderFramebuffer framebuffer;
    bool rendering = false;
    bool viewportIsVisible = false;
    const RenderPipeline* pipeline = nullptr;

    void flushBarriers();
    void beginRendering();
    void endRendering();
    void push(const void* data, std::size_t size);
    void clear(const VkClearAttachment& value, std::span<const Rect> areas);

public:
    explicit RenderCommandList(Gpu& gpu);
    ~RenderCommandList();

    bool isReady() const { return commands; }
    void begin();
    void end();
    void execute(RenderSwapChain* target = nullptr);  // with a target: draws into the texture that was acquired from it
    void wait();                                      // until the GPU has finished the list, or is lost

    // Orders what comes before and after, and moves a texture to a layout.
    void barrier(RenderBuffer& buffer, BufferAccess access, uint32_t stages);
    void barrier(RenderTexture& texture, TextureLayout layout, uint32_t stages);
    void discard(RenderTexture& texture);  // nobody needs its old contents

    void setPipeline(const RenderPipeline& pipeline);
    void setDescriptorSet(uint32_t index, const RenderDescriptorSet& set);  // for the current pipeline's layout
    template <class T> void setPushConstants(const T& block) { push(&block, sizeof block); }
    void setVertexBuffer(uint32_t slot, const RenderBuffer& buffer, uint64_t offset = 0);
    void setIndexBuffer(const RenderBuffer& buffer, uint64_t offset = 0);  // 32-bit indices

    void setFramebuffer(const RenderFramebuffer& target);
    void setViewport(const Viewport& viewport);
    void setScissor(const Rect& area);
    void clearColor(const float (&rgba)[4], std::span<const Rect> areas = {});  // without areas: everything
    void clearDepth(float depth, std::span<const Rect> areas = {});
    void draw(uint32_t vertices, uint32_t firstVertex = 0, uint32_t instances = 1, uint32_t firstInstance = 0);
    void drawIndexed(uint32_t indices, uint32_t firstIndex = 0, int32_t baseVertex = 0, uint32_t instances = 1,
                     uint32_t firstInstance = 0);
    void dispatch(uint32_t x, uint32_t y = 1, uint32_t z = 1);

    void fillBuffer(RenderBuffer& buffer, uint32_t word);
    void copyBuffer(RenderBuffer& to, uint64_t toOffset, const RenderBuffer& from, uint64_t fromOffset, uint64_t size);
    void copyToTexture(RenderTexture& to, const Footprint& from, uint32_t mipLevel = 0);
    void copyToBuffer(const Footprint& to, const RenderTexture& from, int32_t x = 0, int32_t y = 0);
    void resolveTexture(RenderTexture& to, int32_t x, int32_t y, const RenderTexture& from, const Rect& area);

    void resetQueryPool(const RenderQueryPool& pool);
    void writeTimestamp(const RenderQueryPool& pool, uint32_t index);
};

}
