#include "rhi/gpu_choice.h"

#include "base/log.h"

#include <algorithm>

namespace rhi {

// -1 when no family does everything.
static int findQueueFamily(VkPhysicalDevice physical, VkSurfaceKHR window)
{
    const auto families = listAll<VkQueueFamilyProperties>(vkGetPhysicalDeviceQueueFamilyProperties, physical);
    constexpr VkQueueFlags needed = VK_QUEUE_GRAPHICS_BIT | VK_QUEUE_COMPUTE_BIT;
    for (uint32_t i = 0; i < families.size(); ++i) {
        VkBool32 presents = !window;
        if (window) vkGetPhysicalDeviceSurfaceSupportKHR(physical, i, window, &presents);
        if (presents && (families[i].queueFlags & needed) == needed) return int(i);
    }
    return -1;
}

static std::vector<VkSurfaceFormatKHR> formatsOf(VkPhysicalDevice physical, VkSurfaceKHR window)
{
    return window ? listAll<VkSurfaceFormatKHR>(vkGetPhysicalDeviceSurfaceFormatsKHR, physical, window)
                  : std::vector<VkSurfaceFormatKHR>();
}

// Null for a GPU that can draw for the game.
static const char* findLack(VkPhysicalDevice physical, const VkPhysicalDeviceProperties& properties, VkSurfaceKHR window)
{
    if (findQueueFamily(physical, window) < 0) return "a queue that draws into the window";
    if (window && formatsOf(physical, window).empty()) return "a format for the window";
    if (properties.apiVersion < VK_API_VERSION_1_3) return "Vulkan 1.3";
    VkPhysicalDeviceVulkan13Features newer{VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_VULKAN_1_3_FEATURES};
    VkPhysicalDeviceFeatures2 all{VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_FEATURES_2, &newer};
    vkGetPhysicalDeviceFeatures2(physical, &all);
    const VkPhysicalDeviceFeatures& features = all.features;
    const std::pair<VkBool32, const char*> needs[] = {
        {newer.dynamicRendering, "dynamic rendering"},
        {newer.synchronization2, "the second kind of barriers"},
        {features.depthClamp, "depth clamping"},
        {features.shaderClipDistance, "clip distances"},
        {features.shaderStorageImageWriteWithoutFormat, "storage images without a format"},
    };
    for (const auto& [isMet, name] : needs)
        if (!isMet) return name;
    return nullptr;
}

std::vector<GpuCandidate> findGpus(VkInstance instance, VkSurfaceKHR window)
{
    constexpr VkPhysicalDeviceType byWorth[] = {VK_PHYSICAL_DEVICE_TYPE_DISCRETE_GPU, VK_PHYSICAL_DEVICE_TYPE_INTEGRATED_GPU,
                                                VK_PHYSICAL_DEVICE_TYPE_VIRTUAL_GPU, VK_PHYSICAL_DEVICE_TYPE_CPU,
                                                VK_PHYSICAL_DEVICE_TYPE_OTHER};
    const auto devices = listAll<VkPhysicalDevice>(vkEnumeratePhysicalDevices, instance);
    std::vector<GpuCandidate> found;
    for (const VkPhysicalDeviceType type : byWorth)
        for (const VkPhysicalDevice device : devices) {
            VkPhysicalDeviceProperties properties;
            vkGetPhysicalDeviceProperties(device, &properties);
            if (properties.deviceType != type) continue;
            if (const char* const lack = findLack(device, properties, window))
                base::log("Vulkan: %s is passed over, since it lacks %s", properties.deviceName, lack);
            else
                found.push_back({device, uint32_t(findQueueFamily(device, window)), properties.deviceName,
                                 type == VK_PHYSICAL_DEVICE_TYPE_CPU, choosePresentFormat(formatsOf(device, window))});
        }
    return found;
}

VkFormat choosePresentFormat(const std::vector<VkSurfaceFormatKHR>& offered)
{
    // An sRGB one, which often comes first, would brighten the picture. Some desktops only have those of ten bits.
    constexpr VkFormat byWorth[] = {VK_FORMAT_B8G8R8A8_UNORM, VK_FORMAT_R8G8B8A8_UNORM, VK_FORMAT_A2R10G10B10_UNORM_PACK32,
                                    VK_FORMAT_A2B10G10R10_UNORM_PACK32};
    for (const VkFormat wanted : byWorth)
        if (std::ranges::count(offered, wanted, &VkSurfaceFormatKHR::format)) return wanted;
    return offered.empty() ? VK_FORMAT_UNDEFINED : offered[0].format;
}

// Integrated GPUs call the PC's memory their own.
uint64_t countDedicatedMemory(VkPhysicalDeviceType type, const VkPhysicalDeviceMemoryProperties& memory)
{
    if (type == VK_PHYSICAL_DEVICE_TYPE_INTEGRATED_GPU || type == VK_PHYSICAL_DEVICE_TYPE_CPU) return 0;
    uint64_t size = 0;
    for (uint32_t i = 0; i < memory.memoryHeapCount; ++i)
        if (memory.memoryHeaps[i].flags & VK_MEMORY_HEAP_DEVICE_LOCAL_BIT) size += memory.memoryHeaps[i].size;
    return size;
}

// Memory that the program reaches needs no flushing: every device has some that is coherent.
std::vector<uint32_t> findMemoryTypes(const VkPhysicalDeviceMemoryProperties& types, uint32_t allowed, Heap heap)
{
    constexpr VkMemoryPropertyFlags mapped = VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT | VK_MEMORY_PROPERTY_HOST_COHERENT_BIT;
    constexpr VkMemoryPropertyFlags usual = mapped | VK_MEMORY_PROPERTY_DEVICE_LOCAL_BIT | VK_MEMORY_PROPERTY_HOST_CACHED_BIT;
    const VkMemoryPropertyFlags needed = heap == Heap::Device ? 0u : mapped;
    VkMemoryPropertyFlags wanted = needed;
    if (heap == Heap::Device) wanted |= VK_MEMORY_PROPERTY_DEVICE_LOCAL_BIT;
    if (heap == Heap::Readback) wanted |= VK_MEMORY_PROPERTY_HOST_CACHED_BIT;

    std::vector<uint32_t> found;
    for (const VkMemoryPropertyFlags least : {wanted, needed})
        for (uint32_t i = 0; i < types.memoryTypeCount; ++i) {
            const VkMemoryPropertyFlags has = types.memoryTypes[i].propertyFlags;
            const bool isUsual = (has & ~usual) == 0;  // others are for features that nobody has asked for
            if (allowed >> i & 1 && isUsual && (has & least) == least && !std::ranges::count(found, i)) found.push_back(i);
        }
    return found;
}

}
