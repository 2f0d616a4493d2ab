// A thin layer over Vulkan: one GPU, and everything that is made on it.
//
// What can't be made comes back null, after a line on standard error. Nothing that was made may outlive its device.
#pragma once

#include "rhi/swap_chain.h"

#include <optional>
#include <string>

namespace rhi {

struct DeviceDescription {
    std::string name;
    uint32_t vendor = 0;
    uint64_t driverVersion = 0;
    uint64_t dedicatedMemory = 0;
};

// How a GPU is used. The PC's processor, which draws where there is none, is better off without all this.
struct Habits {
    bool hasSamplePositions = false;        // that shaders expect; there is no antialiasing without them
    bool makesShadersInBackground = false;  // while a general one draws
    bool filtersAnisotropically = false;
    bool isKeptAwake = false;  // between frames
};

struct Capabilities {
    Habits habits;
    bool dualSourceBlending = false;  // by the second result of a shader; many GPUs of phones and small computers can't
    bool presentWait = false;
    bool presentQueue = false;   // presents have one of their own, so lists can run while they wait
    bool displayTiming = false;  // a swap chain knows its display's rate
    Format presentFormat = Format::B8G8R8A8_UNORM;
    uint32_t maxTextureSize = 0;

    // Nothing here needs them. Developers see them, and what a player's GPU could do.
    bool raytracing = false;
    bool raytracingStateUpdate = false;  // its pipelines can grow
    bool descriptorIndexing = false;
    bool scalarBlockLayout = false;
    bool samplerMirrorClampToEdge = false;
};

enum class Missing { Nothing, Vulkan, Device };

class RenderDevice {
    const std::shared_ptr<const Instance> instance;
    Gpu gpu;
    DeviceDescription descriptionOfGpu;
    Capabilities capabilitiesOfGpu;
    std::unique_ptr<RenderSwapChain> chain;

    RenderDevice(std::shared_ptr<const Instance> instance, const GpuCandidate& candidate, uint32_t windowTextures);
    void readProperties();
    Habits usualHabits(bool isProcessor) const;
    void open(const std::string& name);

    template <class T, class... Given> std::unique_ptr<T> make(const Given&... given)
    {
        auto object = std::make_unique<T>(gpu, given...);
        return object->isReady() ? std::move(object) : nullptr;
    }

public:
    // Whoever wants to know why there is no device learns what is missing.
    static std::unique_ptr<RenderDevice> create(SDL_Window* window = nullptr, uint32_t windowTextures = 2,
                                                Missing* missing = nullptr);

    // On the best GPU that can be opened, or null.
    static std::unique_ptr<RenderDevice> openBest(const std::shared_ptr<const Instance>& instance, Surface window,
                                                  uint32_t windowTextures = 2);

    ~RenderDevice();
    RenderDevice(const RenderDevice&) = delete;

    // For tests: those of devices that are made from now on. What can't choose sample positions keeps its own.
    inline static std::optional<Habits> chosenHabits;

    const DeviceDescription& description() const { return descriptionOfGpu; }
    const Capabilities& capabilities() const { return capabilitiesOfGpu; }
    uint32_t sampleCounts(Format format) const;  // ORed: 1 | 4 for one and four samples
    bool lost() const { return gpu.lost; }       // then it takes no more lists, and must be replaced

    // From any thread.
    auto createBuffer(const BufferDesc& desc) { return make<RenderBuffer>(desc); }
    auto createTexture(const TextureDesc& desc) { return make<RenderTexture>(desc); }
    auto createSampler(const SamplerDesc& desc) { return make<RenderSampler>(desc); }
    auto createQueryPool(uint32_t timestamps) { return make<RenderQueryPool>(timestamps); }
    auto createDescriptorSet(const DescriptorSetDesc& desc) { return make<RenderDescriptorSet>(desc); }
    auto createPipeline(const ComputePipelineDesc& desc) { return make<RenderPipeline>(desc); }
    auto createPipeline(const GraphicsPipelineDesc& desc) { return make<RenderPipeline>(desc); }
    auto createCommandList() { return make<RenderCommandList>(); }
    RenderSwapChain* swapChain() const { return chain.get(); }  // null without a window
};

}
