#include "rhi/device.h"

#include "base/log.h"
#include "rhi/gpu_choice.h"

#include <algorithm>
#include <cstring>

#include <SDL_vulkan.h>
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

std::unique_ptr<RenderDevice> RenderDevice::create(SDL_Window* window, Missing* missing)
{
    std::unique_ptr<RenderDevice> device(new RenderDevice(window));
    const bool hasVulkan = device->createInstance();
    const bool hasDevice = hasVulkan && device->choosePhysicalDevice() && device->createDevice();
    if (missing) *missing = hasDevice ? Missing::Nothing : hasVulkan ? Missing::Device : Missing::Vulkan;
    if (hasDevice && device->description().isProcessor) keepFreedMemory();
    if (hasDevice) return device;
    base::log(hasVulkan ? "Unable to find compatible graphics device." : "Unable to initialize graphics API.");
    return nullptr;
}

RenderDevice::~RenderDevice()
{
    if (gpu.device) {
        gpu.waitUntilIdle();
        gpu.layouts.close();
        gpu.memory.close();
        vkDestroyDevice(gpu.device, nullptr);
    }
    if (surface) vkDestroySurfaceKHR(instance, surface, nullptr);
    if (instance) vkDestroyInstance(instance, nullptr);
}

static bool hasExtension(const std::vector<VkExtensionProperties>& extensions, const char* name)
{
    return std::ranges::any_of(extensions, [&](const auto& found) { return std::strcmp(found.extensionName, name) == 0; });
}

bool RenderDevice::createInstance()
{
    if (volkInitialize() != VK_SUCCESS || volkGetInstanceVersion() < VK_API_VERSION_1_3) return false;
    std::vector<const char*> names;
    if (window) {
        unsigned int count = 0;
        if (!SDL_Vulkan_GetInstanceExtensions(window, &count, nullptr)) return false;
        names.resize(count);
        SDL_Vulkan_GetInstanceExtensions(window, &count, names.data());
    }
    const auto extensions = listAll<VkExtensionProperties>(vkEnumerateInstanceExtensionProperties, nullptr);
    if (hasExtension(extensions, VK_EXT_DEBUG_UTILS_EXTENSION_NAME)) names.push_back(VK_EXT_DEBUG_UTILS_EXTENSION_NAME);

    VkApplicationInfo application{VK_STRUCTURE_TYPE_APPLICATION_INFO};
    application.apiVersion = VK_API_VERSION_1_3;
    VkInstanceCreateInfo info{VK_STRUCTURE_TYPE_INSTANCE_CREATE_INFO};
    info.pApplicationInfo = &application;
    info.enabledExtensionCount = uint32_t(names.size());
    info.ppEnabledExtensionNames = names.data();
    if (gpu.failed(vkCreateInstance(&info, nullptr, &instance), "starting")) return false;
    volkLoadInstance(instance);
    return !window || SDL_Vulkan_CreateSurface(window, instance, &surface);
}

// One family of queues does everything.
int RenderDevice::queueFamilyOf(VkPhysicalDevice physical) const
{
    const auto families = listAll<VkQueueFamilyProperties>(vkGetPhysicalDeviceQueueFamilyProperties, physical);
    constexpr VkQueueFlags needed = VK_QUEUE_GRAPHICS_BIT | VK_QUEUE_COMPUTE_BIT;
    for (uint32_t i = 0; i < families.size(); ++i) {
        VkBool32 presents = !surface;
        if (surface) vkGetPhysicalDeviceSurfaceSupportKHR(physical, i, surface, &presents);
        if (presents && (families[i].queueFlags & needed) == needed) return int(i);
    }
    return -1;
}

bool RenderDevice::choosePhysicalDevice()
{
    gpu.physical = chooseGpu(instance, [this](VkPhysicalDevice physical) { return queueFamilyOf(physical) >= 0; });
    if (!gpu.physical) return false;
    gpu.queueFamily = uint32_t(queueFamilyOf(gpu.physical));
    readProperties();
    if (!surface) return true;
    capabilitiesOfGpu.presentFormat =
        Format(choosePresentFormat(listAll<VkSurfaceFormatKHR>(vkGetPhysicalDeviceSurfaceFormatsKHR, gpu.physical, surface)));
    return capabilitiesOfGpu.presentFormat != Format::Unknown;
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
    capabilitiesOfGpu.samplePositions = gpu.movableSamples || claimsSamplePositions;
    capabilitiesOfGpu.maxTextureSize = gpu.limits.maxImageDimension2D;

    descriptionOfGpu = {properties.deviceName, properties.vendorID, properties.driverVersion, 0,
                        properties.deviceType == VK_PHYSICAL_DEVICE_TYPE_CPU};
    vkGetPhysicalDeviceMemoryProperties(gpu.physical, &gpu.memoryTypes);
    for (uint32_t i = 0; i < gpu.memoryTypes.memoryHeapCount; ++i)
        if (const VkMemoryHeap& heap = gpu.memoryTypes.memoryHeaps[i]; heap.flags & VK_MEMORY_HEAP_DEVICE_LOCAL_BIT)
            descriptionOfGpu.dedicatedMemory += heap.size;
}

namespace {

struct Features {
    VkPhysicalDevicePresentWaitFeaturesKHR presentWait{VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_PRESENT_WAIT_FEATURES_KHR};
    VkPhysicalDevicePresentIdFeaturesKHR presentId{VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_PRESENT_ID_FEATURES_KHR, &presentWait};
    VkPhysicalDeviceVulkan13Features v13{VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_VULKAN_1_3_FEATURES};
    VkPhysicalDeviceFeatures2 v10{VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_FEATURES_2, &v13};

    Features() = default;
    Features(const Features&) = delete;
};

}

bool RenderDevice::createDevice()
{
    const auto extensions = listAll<VkExtensionProperties>(vkEnumerateDeviceExtensionProperties, gpu.physical, nullptr);
    std::vector<const char*> names;
    if (surface) names.push_back(VK_KHR_SWAPCHAIN_EXTENSION_NAME);
    if (gpu.movableSamples) names.push_back(VK_EXT_SAMPLE_LOCATIONS_EXTENSION_NAME);
    capabilitiesOfGpu.displayTiming = surface && hasExtension(extensions, VK_GOOGLE_DISPLAY_TIMING_EXTENSION_NAME);
    if (capabilitiesOfGpu.displayTiming) names.push_back(VK_GOOGLE_DISPLAY_TIMING_EXTENSION_NAME);

    Features has, wanted;
    if (surface && hasExtension(extensions, VK_KHR_PRESENT_WAIT_EXTENSION_NAME)) has.v13.pNext = &has.presentId;
    vkGetPhysicalDeviceFeatures2(gpu.physical, &has.v10);
    capabilitiesOfGpu.presentWait = has.presentWait.presentWait && has.presentId.presentId;
    if (capabilitiesOfGpu.presentWait) {
        names.insert(names.end(), {VK_KHR_PRESENT_ID_EXTENSION_NAME, VK_KHR_PRESENT_WAIT_EXTENSION_NAME});
        wanted.presentId.presentId = wanted.presentWait.presentWait = true;
        wanted.v13.pNext = &wanted.presentId;
    }
    wanted.v13.dynamicRendering = wanted.v13.synchronization2 = true;
    VkPhysicalDeviceFeatures& features = wanted.v10.features;
    features.dualSrcBlend = features.depthClamp = features.shaderClipDistance = true;
    features.shaderStorageImageWriteWithoutFormat = true;
    // What the game asks for may lie outside of everything: shaders then read zeros.
    features.robustBufferAccess = true;
    wanted.v13.robustImageAccess = has.v13.robustImageAccess;
    features.samplerAnisotropy = has.v10.features.samplerAnisotropy;
    features.textureCompressionBC = has.v10.features.textureCompressionBC;
    if (!features.samplerAnisotropy) gpu.limits.maxSamplerAnisotropy = 0;

    const auto families = listAll<VkQueueFamilyProperties>(vkGetPhysicalDeviceQueueFamilyProperties, gpu.physical);
    capabilitiesOfGpu.presentQueue = surface && families[gpu.queueFamily].queueCount > 1;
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
    if (gpu.failed(vkCreateDevice(gpu.physical, &info, nullptr, &gpu.device), "opening the GPU")) return false;
    vkGetDeviceQueue(gpu.device, gpu.queueFamily, 0, &gpu.queue.handle);
    if (capabilitiesOfGpu.presentQueue) vkGetDeviceQueue(gpu.device, gpu.queueFamily, 1, &gpu.secondQueue.handle);
    return true;
}

uint32_t RenderDevice::sampleCounts(Format format) const
{
    VkImageFormatProperties properties{};
    const VkImageUsageFlags usage = format == Format::D32_FLOAT ? DepthTarget : RenderTarget;
    vkGetPhysicalDeviceImageFormatProperties(gpu.physical, VkFormat(format), VK_IMAGE_TYPE_2D, VK_IMAGE_TILING_OPTIMAL,
                                             usage | VK_IMAGE_USAGE_SAMPLED_BIT, 0, &properties);
    return gpu.movableSamples ? properties.sampleCounts & (gpu.movableSamples | 1) : properties.sampleCounts;
}

std::unique_ptr<RenderSwapChain> RenderDevice::createSwapChain(uint32_t textures)
{
    return surface ? make<RenderSwapChain>(window, surface, capabilitiesOfGpu.presentFormat, textures,
                                           capabilitiesOfGpu.presentWait, capabilitiesOfGpu.displayTiming)
                   : nullptr;
}

}
