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

// The memory of a real GPU holds whatever was there before. The software driver's would be empty.
inline std::unique_ptr<rhi::RenderDevice> createUsedDevice()
{
    auto device = rhi::RenderDevice::create();
    static const auto allocate = vkAllocateMemory;
    vkAllocateMemory = [](VkDevice gpu, const VkMemoryAllocateInfo* info, auto* callbacks, VkDeviceMemory* memory) {
        void* bytes = nullptr;
        const VkResult result = allocate(gpu, info, callbacks, memory);
        if (result != VK_SUCCESS || vkMapMemory(gpu, *memory, 0, VK_WHOLE_SIZE, 0, &bytes) != VK_SUCCESS) return result;
        std::memset(bytes, 0xB7, info->allocationSize);
        vkUnmapMemory(gpu, *memory);
        return result;
    };
    return device;
}

class OnGpu : public testing::Test {
protected:
    inline static std::unique_ptr<rhi::RenderDevice> device;
    std::unique_ptr<rhi::RenderCommandList> list;

    static void SetUpTestSuite() { device = createUsedDevice(); }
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
