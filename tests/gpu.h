// A GPU for the tests of a program. They run on any, also on Debian's software driver, and without a window.
#pragma once

#include "rhi/device.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

// Lets a function of the driver fail, for one test.
template <class Function> class Instead {
    Function& function;
    const Function before;

public:
    Instead(Function& function, Function other) : function(function), before(std::exchange(function, other)) {}
    ~Instead() { function = before; }
    Instead(const Instead&) = delete;
};

// The software driver's memory is empty at first, and its textures keep what nobody needs. A real GPU shows what others left
// there, and anything where a texture's old contents were given up. For tests, the driver does so too.
class UntidyDriver {
    inline static VkPhysicalDeviceMemoryProperties memoryTypes;
    inline static PFN_vkGetPhysicalDeviceMemoryProperties readMemoryTypes;
    inline static PFN_vkAllocateMemory allocateMemory;
    inline static PFN_vkCmdPipelineBarrier2 recordBarriers;

    static VkResult allocate(VkDevice gpu, const VkMemoryAllocateInfo* info, const VkAllocationCallbacks* callbacks,
                             VkDeviceMemory* memory)
    {
        void* bytes = nullptr;
        const VkResult result = allocateMemory(gpu, info, callbacks, memory);
        const bool isReachable =
            memoryTypes.memoryTypes[info->memoryTypeIndex].propertyFlags & VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT;
        if (result != VK_SUCCESS || !isReachable || vkMapMemory(gpu, *memory, 0, VK_WHOLE_SIZE, 0, &bytes) != VK_SUCCESS)
            return result;
        std::memset(bytes, 0xB7, info->allocationSize);
        vkUnmapMemory(gpu, *memory);
        return result;
    }

    static void spoil(VkCommandBuffer commands, VkImageMemoryBarrier2& barrier)
    {
        constexpr VkImageLayout written = VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL;
        constexpr VkClearColorValue color{{1, 0, 1, 1}};
        constexpr VkClearDepthStencilValue depth{0.25f, 0};
        if (barrier.oldLayout != VK_IMAGE_LAYOUT_UNDEFINED || barrier.newLayout == written) return;
        VkImageMemoryBarrier2 before = barrier;
        before.newLayout = barrier.oldLayout = written;
        before.dstStageMask = barrier.srcStageMask = VK_PIPELINE_STAGE_2_CLEAR_BIT;
        before.dstAccessMask = barrier.srcAccessMask = VK_ACCESS_2_TRANSFER_WRITE_BIT;
        VkDependencyInfo info{};
        info.sType = VK_STRUCTURE_TYPE_DEPENDENCY_INFO;
        info.imageMemoryBarrierCount = 1;
        info.pImageMemoryBarriers = &before;
        recordBarriers(commands, &info);
        const VkImageSubresourceRange& range = barrier.subresourceRange;
        if (range.aspectMask == VK_IMAGE_ASPECT_DEPTH_BIT)
            vkCmdClearDepthStencilImage(commands, barrier.image, written, &depth, 1, &range);
        else vkCmdClearColorImage(commands, barrier.image, written, &color, 1, &range);
    }

    static void barrier(VkCommandBuffer commands, const VkDependencyInfo* given)
    {
        std::vector<VkImageMemoryBarrier2> images(given->pImageMemoryBarriers,
                                                  given->pImageMemoryBarriers + given->imageMemoryBarrierCount);
        for (VkImageMemoryBarrier2& image : images) spoil(commands, image);
        VkDependencyInfo info = *given;
        info.pImageMemoryBarriers = images.data();
        recordBarriers(commands, &info);
    }

public:
    static std::unique_ptr<rhi::RenderDevice> createDevice()
    {
        const auto instance = rhi::Instance::create(nullptr);
        if (!instance) return nullptr;
        readMemoryTypes = vkGetPhysicalDeviceMemoryProperties;
        const Instead types(vkGetPhysicalDeviceMemoryProperties,
                            PFN_vkGetPhysicalDeviceMemoryProperties([](VkPhysicalDevice gpu, auto* found) {
                                readMemoryTypes(gpu, found);
                                memoryTypes = *found;
                            }));
        auto device = rhi::RenderDevice::openBest(instance, rhi::Surface());
        allocateMemory = std::exchange(vkAllocateMemory, allocate);
        recordBarriers = std::exchange(vkCmdPipelineBarrier2, barrier);
        return device;
    }
};

class OnGpu : public testing::Test {
protected:
    inline static std::unique_ptr<rhi::RenderDevice> device;
    std::unique_ptr<rhi::RenderCommandList> list;

    static void SetUpTestSuite() { device = UntidyDriver::createDevice(); }
    static void TearDownTestSuite() { device.reset(); }

    void SetUp() override
    {
        ASSERT_TRUE(device) << "install the packages that packages/ lists";
        list = device->createCommandList();
        list->begin();
    }
    void TearDown() override { list.reset(); }

    void run()
    {
        list->end();
        list->execute();
        list->wait();
        list->begin();
    }

    template <class T> std::unique_ptr<rhi::RenderBuffer> upload(const std::vector<T>& values, uint32_t usage)
    {
        auto buffer = device->createBuffer({values.size() * sizeof(T), rhi::Heap::Upload, usage});
        std::memcpy(buffer->map(), values.data(), values.size() * sizeof(T));
        return buffer;
    }

    template <class T> std::vector<T> download(rhi::RenderBuffer& buffer)
    {
        const auto copy = device->createBuffer({buffer.size, rhi::Heap::Readback});
        list->barrier(buffer, rhi::BufferAccess::Read, rhi::Copy);
        list->copyBuffer(*copy, 0, buffer, 0, buffer.size);
        run();
        std::vector<T> values(buffer.size / sizeof(T));
        std::memcpy(values.data(), copy->map(), buffer.size);
        return values;
    }

    // The texels row by row.
    template <class T> std::vector<T> download(rhi::RenderTexture& texture)
    {
        const uint32_t count = texture.width * texture.height;
        const auto copy = device->createBuffer({count * sizeof(T), rhi::Heap::Readback});
        list->barrier(texture, rhi::TextureLayout::CopySource, rhi::Copy);
        list->copyToBuffer({*copy, 0, texture.width, texture.height, texture.width}, texture);
        run();
        std::vector<T> values(count);
        std::memcpy(values.data(), copy->map(), copy->size);
        return values;
    }

    template <class T> std::unique_ptr<rhi::RenderTexture> upload(const std::vector<T>& texels, const rhi::TextureDesc& desc)
    {
        const auto buffer = upload(texels, 0);
        auto texture = device->createTexture(desc);
        list->barrier(*texture, rhi::TextureLayout::CopyDestination, rhi::Copy);
        list->copyToTexture(*texture, {*buffer, 0, desc.width, desc.height, desc.width});
        list->barrier(*texture, rhi::TextureLayout::ShaderRead, rhi::AllStages);
        run();
        return texture;
    }
};
