#include "rhi/device.h"

#include "base/log.h"
#include "rhi/gpu_choice.h"

#include <cstdlib>

#include <malloc.h>

namespace rhi {

// A driver that draws with the processor takes and frees megabytes for each draw call. Handing them back to the system each
// time costs it a third of its frames.
static void keepFreedMemory()
{
    mallopt(M_TRIM_THRESHOLD, 256 << 20);
    mallopt(M_TOP_PAD, 64 << 20);
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
}

std::unique_ptr<RenderDevice> RenderDevice::create(SDL_Window* window, uint32_t windowTextures, Missing* missing)
{
    const auto instance = Instance::create(window);
    Surface surface = instance ? instance->createSurface() : Surface();
    const bool hasVulkan = instance && (surface || !window);
    auto device = hasVulkan ? openBest(instance, std::move(surface), windowTextures) : nullptr;
    if (missing) *missing = device ? Missing::Nothing : hasVulkan ? Missing::Device : Missing::Vulkan;
    if (!device) base::log(hasVulkan ? "Unable to find compatible graphics device." : "Unable to initialize graphics API.");
    return device;
}

std::unique_ptr<RenderDevice> RenderDevice::openBest(const std::shared_ptr<const Instance>& instance, Surface window,
                                                     uint32_t windowTextures)
{
    const std::vector<GpuCandidate> candidates = findGpus(*instance, window);
    window = Surface();  // the window system may not bear two at once
    // Rather one that has pictures for the window at once, or at the second try: the window may just get another size. Where none
    // has, each frame is another try.
    for (const bool needsPictures : {true, false})
        for (const GpuCandidate& candidate : candidates) {
            std::unique_ptr<RenderDevice> device(new RenderDevice(instance, candidate, windowTextures));
            if (!device->gpu.device) continue;
            RenderSwapChain* const chain = device->swapChain();
            if (needsPictures && chain && !chain->isReady() && !chain->resize()) continue;
            if (candidate.isProcessor) keepFreedMemory();
            return device;
        }
    return nullptr;
}

RenderDevice::RenderDevice(std::shared_ptr<const Instance> started, const GpuCandidate& candidate, uint32_t windowTextures)
    : instance(std::move(started))
{
    gpu.physical = candidate.physical;
    gpu.queueFamily = candidate.queueFamily;
    if (instance->window) capabilitiesOfGpu.presentFormat = Format(candidate.windowFormat);
    readProperties();
    capabilitiesOfGpu.habits = chosenHabits.value_or(usualHabits(candidate.isProcessor));
    open(candidate.name);
    if (gpu.device && instance->window)
        chain = std::make_unique<RenderSwapChain>(gpu, *instance, capabilitiesOfGpu.presentFormat, windowTextures,
                                                  capabilitiesOfGpu.presentWait, capabilitiesOfGpu.displayTiming);
}

RenderDevice::~RenderDevice()
{
    if (!gpu.device) return;
    chain.reset();
    gpu.waitUntilIdle();
    gpu.layouts.close();
    gpu.memory.close();
    vkDestroyDevice(gpu.device, nullptr);
}

Habits RenderDevice::usualHabits(bool isProcessor) const
{
    const bool isDisguised = isProcessor && std::getenv("VANTOR_AS_GPU"), isGpu = !isProcessor || isDisguised;
    const bool hasSamplePositions = isGpu && (gpu.movableSamples || gpu.limits.standardSampleLocations);
    return {hasSamplePositions, isGpu, !isProcessor, isGpu};  // processors blur what they filter anisotropically
}

void RenderDevice::readProperties()
{
    const auto extensions = listAll<VkExtensionProperties>(vkEnumerateDeviceExtensionProperties, gpu.physical, nullptr);
    VkPhysicalDeviceSampleLocationsPropertiesEXT samples{VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_SAMPLE_LOCATIONS_PROPERTIES_EXT};
    VkPhysicalDeviceVulkan13Properties newer{VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_VULKAN_1_3_PROPERTIES};
    if (hasExtension(extensions, VK_EXT_SAMPLE_LOCATIONS_EXTENSION_NAME)) newer.pNext = &samples;
    VkPhysicalDeviceProperties2 all{VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_PROPERTIES_2, &newer, {}};
    vkGetPhysicalDeviceProperties2(gpu.physical, &all);
    const VkPhysicalDeviceProperties& properties = all.properties;
    gpu.limits = properties.limits;
    gpu.maxBufferSize = newer.maxBufferSize;
    gpu.movableSamples = samples.sampleLocationSampleCounts;
    vkGetPhysicalDeviceMemoryProperties(gpu.physical, &gpu.memoryTypes);
    descriptionOfGpu = {properties.deviceName, properties.vendorID, properties.driverVersion,
                        countDedicatedMemory(properties.deviceType, gpu.memoryTypes)};
    capabilitiesOfGpu.maxTextureSize = gpu.limits.maxImageDimension2D;
}

namespace {

struct Features {
    VkPhysicalDevicePresentWaitFeaturesKHR presentWait{VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_PRESENT_WAIT_FEATURES_KHR};
    VkPhysicalDevicePresentIdFeaturesKHR presentId{VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_PRESENT_ID_FEATURES_KHR, &presentWait};
    VkPhysicalDeviceVulkan13Features v13{VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_VULKAN_1_3_FEATURES};
    VkPhysicalDeviceVulkan12Features v12{VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_VULKAN_1_2_FEATURES, &v13};
    VkPhysicalDeviceFeatures2 v10{VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_FEATURES_2, &v12};

    Features() = default;
    Features(const Features&) = delete;
};

}

void RenderDevice::open(const std::string& name)
{
    const auto extensions = listAll<VkExtensionProperties>(vkEnumerateDeviceExtensionProperties, gpu.physical, nullptr);
    std::vector<const char*> names;
    if (instance->window) names.push_back(VK_KHR_SWAPCHAIN_EXTENSION_NAME);
    if (gpu.movableSamples) names.push_back(VK_EXT_SAMPLE_LOCATIONS_EXTENSION_NAME);
    capabilitiesOfGpu.displayTiming = instance->window && hasExtension(extensions, VK_GOOGLE_DISPLAY_TIMING_EXTENSION_NAME);
    if (capabilitiesOfGpu.displayTiming) names.push_back(VK_GOOGLE_DISPLAY_TIMING_EXTENSION_NAME);

    Features has, wanted;
    if (instance->window && hasExtension(extensions, VK_KHR_PRESENT_WAIT_EXTENSION_NAME)) has.v13.pNext = &has.presentId;
    vkGetPhysicalDeviceFeatures2(gpu.physical, &has.v10);
    capabilitiesOfGpu.presentWait = has.presentWait.presentWait && has.presentId.presentId;
    if (capabilitiesOfGpu.presentWait) {
        names.insert(names.end(), {VK_KHR_PRESENT_ID_EXTENSION_NAME, VK_KHR_PRESENT_WAIT_EXTENSION_NAME});
        wanted.presentId.presentId = wanted.presentWait.presentWait = true;
        wanted.v13.pNext = &wanted.presentId;
    }
    wanted.v13.dynamicRendering = wanted.v13.synchronization2 = true;
    VkPhysicalDeviceFeatures& features = wanted.v10.features;
    features.depthClamp = features.shaderClipDistance = features.shaderStorageImageWriteWithoutFormat = true;
    features.dualSrcBlend = capabilitiesOfGpu.dualSourceBlending = has.v10.features.dualSrcBlend;
    // What the game asks for may lie outside of everything: shaders then read zeros.
    features.robustBufferAccess = true;
    wanted.v13.robustImageAccess = has.v13.robustImageAccess;
    features.samplerAnisotropy = has.v10.features.samplerAnisotropy;
    features.textureCompressionBC = has.v10.features.textureCompressionBC;
    if (!features.samplerAnisotropy) gpu.limits.maxSamplerAnisotropy = 0;

    const bool raytracing = hasExtension(extensions, VK_KHR_RAY_TRACING_PIPELINE_EXTENSION_NAME);
    capabilitiesOfGpu.raytracing = raytracing;
    capabilitiesOfGpu.raytracingStateUpdate = raytracing && hasExtension(extensions, VK_KHR_PIPELINE_LIBRARY_EXTENSION_NAME);
    capabilitiesOfGpu.descriptorIndexing = has.v12.descriptorIndexing;
    capabilitiesOfGpu.scalarBlockLayout = has.v12.scalarBlockLayout;
    capabilitiesOfGpu.samplerMirrorClampToEdge = has.v12.samplerMirrorClampToEdge;

    const auto families = listAll<VkQueueFamilyProperties>(vkGetPhysicalDeviceQueueFamilyProperties, gpu.physical);
    capabilitiesOfGpu.presentQueue = instance->window && families[gpu.queueFamily].queueCount > 1;
    const float priorities[] = {1, 1};
    VkDeviceQueueCreateInfo queue{VK_STRUCTURE_TYPE_DEVICE_QUEUE_CREATE_INFO};
    queue.queueFamilyIndex = gpu.queueFamily;
    queue.queueCount = capabilitiesOfGpu.presentQueue ? 2 : 1;
    queue.pQueuePriorities = priorities;
    VkDeviceCreateInfo info{VK_STRUCTURE_TYPE_DEVICE_CREATE_INFO};
    info.pNext = &wanted.v10;
    info.queueCreateInfoCount = 1;
    info.pQueueCreateInfos = &queue;
    info.enabledExtensionCount = uint32_t(names.size());
    info.ppEnabledExtensionNames = names.data();
    if (gpu.failed(vkCreateDevice(gpu.physical, &info, nullptr, &gpu.device), ("opening " + name).c_str())) return;
    vkGetDeviceQueue(gpu.device, gpu.queueFamily, 0, &gpu.queue.handle);
    if (capabilitiesOfGpu.presentQueue) vkGetDeviceQueue(gpu.device, gpu.queueFamily, 1, &gpu.secondQueue.handle);
}

uint32_t RenderDevice::sampleCounts(Format format) const
{
    VkImageFormatProperties properties{};
    const VkImageUsageFlags usage = format == Format::D32_FLOAT ? DepthTarget : RenderTarget;
    vkGetPhysicalDeviceImageFormatProperties(gpu.physical, VkFormat(format), VK_IMAGE_TYPE_2D, VK_IMAGE_TILING_OPTIMAL,
                                             usage | VK_IMAGE_USAGE_SAMPLED_BIT, 0, &properties);
    return gpu.movableSamples ? properties.sampleCounts & (gpu.movableSamples | 1) : properties.sampleCounts;
}

}
