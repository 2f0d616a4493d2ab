#include "rhi/command_list.h"

#include "rhi/swap_chain.h"

#include <cassert>

namespace rhi {

RenderCommandList::RenderCommandList(Gpu& gpu) : gpu(gpu), pool(gpu.device), fence(gpu.device)
{
    VkCommandPoolCreateInfo info{VK_STRUCTURE_TYPE_COMMAND_POOL_CREATE_INFO};
    info.queueFamilyIndex = gpu.queueFamily;
    if (gpu.failed(vkCreateCommandPool(gpu.device, &info, nullptr, &pool), "making a command pool")) return;
    constexpr VkFenceCreateInfo fenceInfo{VK_STRUCTURE_TYPE_FENCE_CREATE_INFO};
    if (gpu.failed(vkCreateFence(gpu.device, &fenceInfo, nullptr, &fence), "making a fence")) return;
    VkCommandBufferAllocateInfo buffer{VK_STRUCTURE_TYPE_COMMAND_BUFFER_ALLOCATE_INFO};
    buffer.commandPool = pool;
    buffer.commandBufferCount = 1;
    gpu.failed(vkAllocateCommandBuffers(gpu.device, &buffer, &commands), "making a command list");
}

RenderCommandList::~RenderCommandList() { wait(); }

void RenderCommandList::begin()
{
    vkResetCommandPool(gpu.device, pool, 0);
    VkCommandBufferBeginInfo info{VK_STRUCTURE_TYPE_COMMAND_BUFFER_BEGIN_INFO};
    info.flags = VK_COMMAND_BUFFER_USAGE_ONE_TIME_SUBMIT_BIT;
    gpu.failed(vkBeginCommandBuffer(commands, &info), "beginning a command list");
    framebuffer = {};
    pipeline = nullptr;
    viewportIsVisible = false;
}

void RenderCommandList::end()
{
    flushBarriers();
    // The program may read everything once the list has finished.
    VkMemoryBarrier2 barrier{VK_STRUCTURE_TYPE_MEMORY_BARRIER_2};
    barrier.srcStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT;
    barrier.srcAccessMask = VK_ACCESS_2_MEMORY_WRITE_BIT;
    barrier.dstStageMask = VK_PIPELINE_STAGE_2_HOST_BIT;
    barrier.dstAccessMask = VK_ACCESS_2_HOST_READ_BIT;
    VkDependencyInfo info{VK_STRUCTURE_TYPE_DEPENDENCY_INFO};
    info.memoryBarrierCount = 1;
    info.pMemoryBarriers = &barrier;
    vkCmdPipelineBarrier2(commands, &info);
    gpu.failed(vkEndCommandBuffer(commands), "ending a command list");
}

void RenderCommandList::execute(RenderSwapChain* target)
{
    if (gpu.lost) return;
    VkCommandBufferSubmitInfo list{VK_STRUCTURE_TYPE_COMMAND_BUFFER_SUBMIT_INFO};
    list.commandBuffer = commands;
    VkSemaphoreSubmitInfo acquired{VK_STRUCTURE_TYPE_SEMAPHORE_SUBMIT_INFO}, drawn = acquired;
    acquired.stageMask = drawn.stageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT;
    VkSubmitInfo2 info{VK_STRUCTURE_TYPE_SUBMIT_INFO_2};
    info.commandBufferInfoCount = 1;
    info.pCommandBufferInfos = &list;
    if (target && target->useAcquired(acquired.semaphore, drawn.semaphore)) {
        info.waitSemaphoreInfoCount = info.signalSemaphoreInfoCount = 1;
        info.pWaitSemaphoreInfos = &acquired;
        info.pSignalSemaphoreInfos = &drawn;
    }
    const std::lock_guard lock(gpu.queue.mutex);
    running = !gpu.failed(vkQueueSubmit2(gpu.queue.handle, 1, &info, fence), "running a command list");
    if (!running) gpu.lost = true;  // later lists would build on what this one should have done
}

void RenderCommandList::wait()
{
    if (!running) return;
    const VkFence handle = fence;
    const VkResult result = vkWaitForFences(gpu.device, 1, &handle, true, UINT64_MAX);  // at once when the device is lost
    running = false;
    if (result == VK_SUCCESS) vkResetFences(gpu.device, 1, &handle);
    else if (gpu.failed(result, "waiting for a command list")) gpu.lost = true;
}

static VkPipelineStageFlags2 pipelineStages(uint32_t stages)
{
    return (stages & Graphics ? VK_PIPELINE_STAGE_2_ALL_GRAPHICS_BIT : 0) |
           (stages & Compute ? VK_PIPELINE_STAGE_2_COMPUTE_SHADER_BIT : 0) |
           (stages & Copy ? VK_PIPELINE_STAGE_2_ALL_TRANSFER_BIT : 0);
}

// What a texture is there for. GPUs only empty the caches that are concerned.
static VkAccessFlags2 accessOf(TextureLayout layout)
{
    switch (layout) {
    case TextureLayout::General: return VK_ACCESS_2_SHADER_STORAGE_READ_BIT | VK_ACCESS_2_SHADER_STORAGE_WRITE_BIT;
    case TextureLayout::ShaderRead: return VK_ACCESS_2_SHADER_SAMPLED_READ_BIT;
    case TextureLayout::ColorWrite: return VK_ACCESS_2_COLOR_ATTACHMENT_READ_BIT | VK_ACCESS_2_COLOR_ATTACHMENT_WRITE_BIT;
    case TextureLayout::DepthWrite:
        return VK_ACCESS_2_DEPTH_STENCIL_ATTACHMENT_READ_BIT | VK_ACCESS_2_DEPTH_STENCIL_ATTACHMENT_WRITE_BIT;
    case TextureLayout::DepthRead: return VK_ACCESS_2_DEPTH_STENCIL_ATTACHMENT_READ_BIT | VK_ACCESS_2_SHADER_SAMPLED_READ_BIT;
    case TextureLayout::CopySource: return VK_ACCESS_2_TRANSFER_READ_BIT;
    case TextureLayout::CopyDestination: return VK_ACCESS_2_TRANSFER_WRITE_BIT;
    case TextureLayout::Undefined:
    case TextureLayout::Present: break;
    }
    return VK_ACCESS_2_NONE;
}

template <class Barrier> static void order(Barrier& barrier, LastUse& last, const LastUse& next)
{
    barrier.srcStageMask = last.stages;
    barrier.srcAccessMask = last.access;
    barrier.dstStageMask = next.stages;
    barrier.dstAccessMask = next.access;
    barrier.srcQueueFamilyIndex = barrier.dstQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED;
    last = next;
}

// Barriers are gathered until the next command. Two for the same resource must follow each other.
void RenderCommandList::barrier(RenderBuffer& buffer, BufferAccess access, uint32_t stages)
{
    if (std::ranges::count(bufferBarriers, buffer.handle, &VkBufferMemoryBarrier2::buffer)) flushBarriers();
    VkBufferMemoryBarrier2 barrier{VK_STRUCTURE_TYPE_BUFFER_MEMORY_BARRIER_2};
    const VkAccessFlags2 writing = access == BufferAccess::Write ? VK_ACCESS_2_MEMORY_WRITE_BIT : VK_ACCESS_2_NONE;
    order(barrier, buffer.lastUse, {pipelineStages(stages), VK_ACCESS_2_MEMORY_READ_BIT | writing});
    barrier.buffer = buffer.handle;
    barrier.size = VK_WHOLE_SIZE;
    bufferBarriers.push_back(barrier);
}

void RenderCommandList::barrier(RenderTexture& texture, TextureLayout layout, uint32_t stages)
{
    if (std::ranges::count(textureBarriers, texture.handle, &VkImageMemoryBarrier2::image)) flushBarriers();
    VkImageMemoryBarrier2 barrier{VK_STRUCTURE_TYPE_IMAGE_MEMORY_BARRIER_2};
    order(barrier, texture.lastUse, {pipelineStages(stages), accessOf(layout)});
    barrier.oldLayout = VkImageLayout(texture.layout);
    barrier.newLayout = VkImageLayout(layout);
    barrier.image = texture.handle;
    barrier.subresourceRange = {texture.aspect(), 0, VK_REMAINING_MIP_LEVELS, 0, 1};
    if (texture.choosesSamples) barrier.pNext = &texture.samples.info;
    texture.layout = layout;
    textureBarriers.push_back(barrier);
}

void RenderCommandList::discard(RenderTexture& texture) { texture.layout = TextureLayout::Undefined; }

void RenderCommandList::flushBarriers()
{
    endRendering();
    if (bufferBarriers.empty() && textureBarriers.empty()) return;
    VkDependencyInfo info{VK_STRUCTURE_TYPE_DEPENDENCY_INFO};
    info.bufferMemoryBarrierCount = uint32_t(bufferBarriers.size());
    info.pBufferMemoryBarriers = bufferBarriers.data();
    info.imageMemoryBarrierCount = uint32_t(textureBarriers.size());
    info.pImageMemoryBarriers = textureBarriers.data();
    vkCmdPipelineBarrier2(commands, &info);
    bufferBarriers.clear();
    textureBarriers.clear();
}

void RenderCommandList::beginRendering()
{
    const bool waits = !bufferBarriers.empty() || !textureBarriers.empty();
    if (rendering && !waits) return;
    flushBarriers();

    // Whoever draws into the same textures again needs no barrier.
    constexpr VkPipelineStageFlags2 output =
        VK_PIPELINE_STAGE_2_COLOR_ATTACHMENT_OUTPUT_BIT | VK_PIPELINE_STAGE_2_LATE_FRAGMENT_TESTS_BIT;
    VkMemoryBarrier2 again{VK_STRUCTURE_TYPE_MEMORY_BARRIER_2};
    again.srcStageMask = output;
    again.srcAccessMask = VK_ACCESS_2_COLOR_ATTACHMENT_WRITE_BIT | VK_ACCESS_2_DEPTH_STENCIL_ATTACHMENT_WRITE_BIT;
    again.dstStageMask = output | VK_PIPELINE_STAGE_2_EARLY_FRAGMENT_TESTS_BIT;
    again.dstAccessMask =
        again.srcAccessMask | VK_ACCESS_2_COLOR_ATTACHMENT_READ_BIT | VK_ACCESS_2_DEPTH_STENCIL_ATTACHMENT_READ_BIT;
    VkDependencyInfo order{VK_STRUCTURE_TYPE_DEPENDENCY_INFO};
    order.memoryBarrierCount = 1;
    order.pMemoryBarriers = &again;
    vkCmdPipelineBarrier2(commands, &order);

    VkRenderingAttachmentInfo color{VK_STRUCTURE_TYPE_RENDERING_ATTACHMENT_INFO}, depth = color;
    VkRenderingInfo info{VK_STRUCTURE_TYPE_RENDERING_INFO};
    info.layerCount = 1;
    if (const RenderTexture* const texture = framebuffer.color) {
        color.imageView = texture->view;
        color.imageLayout = VK_IMAGE_LAYOUT_COLOR_ATTACHMENT_OPTIMAL;
        color.loadOp = VK_ATTACHMENT_LOAD_OP_LOAD;
        info.colorAttachmentCount = 1;
        info.pColorAttachments = &color;
    }
    if (const RenderTexture* const texture = framebuffer.depth) {
        depth.imageView = texture->view;
        depth.imageLayout = framebuffer.depthReadOnly ? VK_IMAGE_LAYOUT_DEPTH_STENCIL_READ_ONLY_OPTIMAL
                                                      : VK_IMAGE_LAYOUT_DEPTH_STENCIL_ATTACHMENT_OPTIMAL;
        depth.loadOp = VK_ATTACHMENT_LOAD_OP_LOAD;
        depth.storeOp = framebuffer.depthReadOnly ? VK_ATTACHMENT_STORE_OP_NONE : VK_ATTACHMENT_STORE_OP_STORE;
        info.pDepthAttachment = &depth;
    }
    const auto [width, height] = framebuffer.size();
    info.renderArea.extent = {width, height};
    vkCmdBeginRendering(commands, &info);
    rendering = true;
}

void RenderCommandList::endRendering()
{
    if (rendering) vkCmdEndRendering(commands);
    rendering = false;
}

void RenderCommandList::setPipeline(const RenderPipeline& next)
{
    pipeline = &next;
    vkCmdBindPipeline(commands, next.bindPoint, next.handle);
}

void RenderCommandList::setDescriptorSet(uint32_t index, const RenderDescriptorSet& set)
{
    vkCmdBindDescriptorSets(commands, pipeline->bindPoint, pipeline->layout, index, 1, &set.handle, 0, nullptr);
}

void RenderCommandList::push(const void* data, std::size_t size)
{
    assert(size == pipeline->push.size);
    vkCmdPushConstants(commands, pipeline->layout, pipeline->push.stages, 0, uint32_t(size), data);
}

void RenderCommandList::setVertexBuffer(uint32_t slot, const RenderBuffer& buffer, uint64_t offset)
{
    const VkBuffer handle = buffer.handle;
    vkCmdBindVertexBuffers(commands, slot, 1, &handle, &offset);
}

void RenderCommandList::setIndexBuffer(const RenderBuffer& buffer, uint64_t offset)
{
    vkCmdBindIndexBuffer(commands, buffer.handle, offset, VK_INDEX_TYPE_UINT32);
}

void RenderCommandList::setFramebuffer(const RenderFramebuffer& target)
{
    if (framebuffer == target) return;
    endRendering();
    framebuffer = target;
}

void RenderCommandList::setViewport(const Viewport& viewport)
{
    // The game can ask for anything. What Vulkan doesn't allow shows nothing.
    const float reach = float(gpu.limits.viewportBoundsRange[1]);
    viewportIsVisible = viewport.width > 0 && viewport.height > 0 &&
                        viewport.width <= float(gpu.limits.maxViewportDimensions[0]) &&
                        viewport.height <= float(gpu.limits.maxViewportDimensions[1]) && viewport.x >= -reach &&
                        viewport.y >= -reach && viewport.x + viewport.width <= reach && viewport.y + viewport.height <= reach;
    if (!viewportIsVisible) return;
    const VkViewport value{viewport.x, viewport.y, viewport.width, viewport.height, viewport.minDepth, viewport.maxDepth};
    vkCmdSetViewport(commands, 0, 1, &value);
}

static VkRect2D clip(const Rect& area, uint32_t width, uint32_t height)
{
    const int32_t left = std::clamp(area.left, 0, int32_t(width)), top = std::clamp(area.top, 0, int32_t(height));
    const int32_t right = std::clamp(area.right, left, int32_t(width));
    const int32_t bottom = std::clamp(area.bottom, top, int32_t(height));
    return {{left, top}, {uint32_t(right - left), uint32_t(bottom - top)}};
}

void RenderCommandList::setScissor(const Rect& area)
{
    const VkRect2D value = clip(area, gpu.limits.maxFramebufferWidth, gpu.limits.maxFramebufferHeight);
    vkCmdSetScissor(commands, 0, 1, &value);
}

void RenderCommandList::clear(const VkClearAttachment& value, std::span<const Rect> areas)
{
    const auto [width, height] = framebuffer.size();
    const Rect everything{0, 0, int32_t(width), int32_t(height)};
    std::vector<VkClearRect> rects;
    for (const Rect& area : areas.empty() ? std::span(&everything, 1) : areas) {
        const VkClearRect rect{clip(area, width, height), 0, 1};
        if (rect.rect.extent.width && rect.rect.extent.height) rects.push_back(rect);
    }
    if (rects.empty()) return;
    beginRendering();
    vkCmdClearAttachments(commands, 1, &value, uint32_t(rects.size()), rects.data());
}

void RenderCommandList::clearColor(const float (&rgba)[4], std::span<const Rect> areas)
{
    VkClearAttachment value{VK_IMAGE_ASPECT_COLOR_BIT, 0, {}};
    std::ranges::copy(rgba, value.clearValue.color.float32);
    clear(value, areas);
}

void RenderCommandList::clearDepth(float depth, std::span<const Rect> areas)
{
    VkClearAttachment value{VK_IMAGE_ASPECT_DEPTH_BIT, 0, {}};
    value.clearValue.depthStencil.depth = depth;
    clear(value, areas);
}

void RenderCommandList::draw(uint32_t vertices, uint32_t firstVertex, uint32_t instances, uint32_t firstInstance)
{
    if (!viewportIsVisible) return;
    beginRendering();
    vkCmdDraw(commands, vertices, instances, firstVertex, firstInstance);
}

void RenderCommandList::drawIndexed(uint32_t indices, uint32_t firstIndex, int32_t baseVertex, uint32_t instances,
                                    uint32_t firstInstance)
{
    if (!viewportIsVisible) return;
    beginRendering();
    vkCmdDrawIndexed(commands, indices, instances, firstIndex, baseVertex, firstInstance);
}

void RenderCommandList::dispatch(uint32_t x, uint32_t y, uint32_t z)
{
    flushBarriers();
    vkCmdDispatch(commands, x, y, z);
}

void RenderCommandList::fillBuffer(RenderBuffer& buffer, uint32_t word)
{
    flushBarriers();
    vkCmdFillBuffer(commands, buffer.handle, 0, VK_WHOLE_SIZE, word);
}

void RenderCommandList::copyBuffer(RenderBuffer& to, uint64_t toOffset, const RenderBuffer& from, uint64_t fromOffset,
                                   uint64_t size)
{
    flushBarriers();
    const VkBufferCopy region{fromOffset, toOffset, size};
    vkCmdCopyBuffer(commands, from.handle, to.handle, 1, &region);
}

static VkBufferImageCopy regionOf(const Footprint& picture, const RenderTexture& texture)
{
    VkBufferImageCopy region{};
    region.bufferOffset = picture.offset;
    region.bufferRowLength = picture.rowTexels;
    region.imageSubresource = {texture.aspect(), 0, 0, 1};
    region.imageExtent = {picture.width, picture.height, 1};
    return region;
}

void RenderCommandList::copyToTexture(RenderTexture& to, const Footprint& from, uint32_t mipLevel)
{
    flushBarriers();
    VkBufferImageCopy region = regionOf(from, to);
    region.imageSubresource.mipLevel = mipLevel;
    vkCmdCopyBufferToImage(commands, from.buffer.handle, to.handle, VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, 1, &region);
}

void RenderCommandList::copyToBuffer(const Footprint& to, const RenderTexture& from, int32_t x, int32_t y)
{
    flushBarriers();
    VkBufferImageCopy region = regionOf(to, from);
    region.imageOffset = {x, y, 0};
    vkCmdCopyImageToBuffer(commands, from.handle, VK_IMAGE_LAYOUT_TRANSFER_SRC_OPTIMAL, to.buffer.handle, 1, &region);
}

void RenderCommandList::resolveTexture(RenderTexture& to, int32_t x, int32_t y, const RenderTexture& from, const Rect& area)
{
    flushBarriers();
    VkImageResolve region{};
    region.srcSubresource = region.dstSubresource = {VK_IMAGE_ASPECT_COLOR_BIT, 0, 0, 1};
    region.srcOffset = {area.left, area.top, 0};
    region.dstOffset = {x, y, 0};
    region.extent = {uint32_t(area.right - area.left), uint32_t(area.bottom - area.top), 1};
    vkCmdResolveImage(commands, from.handle, VK_IMAGE_LAYOUT_TRANSFER_SRC_OPTIMAL, to.handle,
                      VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, 1, &region);
}

void RenderCommandList::resetQueryPool(const RenderQueryPool& queries)
{
    endRendering();
    vkCmdResetQueryPool(commands, queries.handle, 0, queries.count);
}

void RenderCommandList::writeTimestamp(const RenderQueryPool& queries, uint32_t index)
{
    flushBarriers();
    vkCmdWriteTimestamp2(commands, VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT, queries.handle, index);
}

}
