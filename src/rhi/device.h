// A thin layer over Vulkan: one GPU, and everything that is made on it.
//
// What can't be made comes back null, after a line on standard error. Nothing that was made may outlive its device.
#pragma once

#include "rhi/swap_chain.h"

#include <string>

namespace rhi {

struct DeviceDescription {
    std::string name;
    uint32_t vendor = 0;
    uint64_t driverVersion = 0;
    uint64_t dedicatedMemory = 0;
    bool isProcessor = false;  // draws with the PC's own processor
};

struct Capabilities {
    bool samplePositions = false;  // can be chosen
    bool presentWait = false;
    bool presentQueue = false;   // presents have one of their own, so lists can run while they wait
    bool displayTiming = false;  // a swap chain knows its display's rate
    Format presentFormat = Format::B8G8R8A8_UNORM;
    uint32_t maxTextureSize = 0;
};

enum class Missing { Nothing, Vulkan, Device };

class RenderDevice {
    VkInstance instance = nullptr;
    SDL_Window* const window;
    VkSurfaceKHR surface = nullptr;
    Gpu gpu;
    DeviceDescription descriptionOfGpu;
    Capabilities capabilitiesOfGpu;

    explicit RenderDevice(SDL_Window* window) : window(window) {}
    bool createInstance();
    bool choosePhysicalDevice();
    bool createDevice();
    int queueFamilyOf(VkPhysicalDevice physical) const;
    void readProperties();

    template <class T, class... Given> std::unique_ptr<T> make(const Given&... given)
    {
        auto object = std::make_unique<T>(gpu, given...);
        return object->isReady() ? std::move(object) : nullptr;
    }

public:
    // Without a window there is no swap chain. Whoever wants to know why there is no device learns what is missing.
    static std::unique_ptr<RenderDevice> create(SDL_Window* window = nullptr, Missing* missing = nullptr);
    ~RenderDevice();
    RenderDevice(const RenderDevice&) = delete;

    // For tests of antialiasing: devices that are made from now on say that sample positions can be chosen, and keep their own.
    inline static bool claimsSamplePositions = false;

    const DeviceDescription& description() const { return descriptionOfGpu; }
    const Capabilities& capabilities() const { return capabilitiesOfGpu; }
    uint32_t sampleCounts(Format format) const;  // ORed: 1 | 4 for one and four samples
    bool lost() const { return gpu.lost; }       // then nothing waits any more, and the device must be replaced

    // From any thread.
    auto createBuffer(const BufferDesc& desc) { return make<RenderBuffer>(desc); }
    auto createTexture(const TextureDesc& desc) { return make<RenderTexture>(desc); }
    auto createSampler(const SamplerDesc& desc) { return make<RenderSampler>(desc); }
    auto createQueryPool(uint32_t timestamps) { return make<RenderQueryPool>(timestamps); }
    auto createDescriptorSet(const DescriptorSetDesc& desc) { return make<RenderDescriptorSet>(desc); }
    auto createPipeline(const ComputePipelineDesc& desc) { return make<RenderPipeline>(desc); }
    auto createPipeline(const GraphicsPipelineDesc& desc) { return make<RenderPipeline>(desc); }
    auto createCommandList() { return make<RenderCommandList>(); }
    std::unique_ptr<RenderSwapChain> createSwapChain(uint32_t textures);
};

}
