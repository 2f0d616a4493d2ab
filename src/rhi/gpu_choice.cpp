#include "rhi/gpu_choice.h"

#include "base/log.h"

#include <algorithm>

namespace rhi {

// Null for a GPU that can draw for the game.
static const char* find_lack(VkPhysicalDevice physical, const VkPhysicalDeviceProperties& properties)
{
    if (properties.apiVersion < VK_API_VERSION_1_3) return "Vulkan 1.3";
    VkPhysicalDeviceVulkan13Features newer{VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_VULKAN_1_3_FEATURES};
    VkPhysicalDeviceFeatures2 all{VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_FEATURES_2, &newer};
    vkGetPhysicalDeviceFeatures2(physical, &all);
    const VkPhysicalDeviceFeatures& features = all.features;
    const std::pair<VkBool32, const char*> needs[] = {
        {newer.dynamicRendering, "dynamic rendering"},
        {newer.synchronization2, "the second kind of barriers"},
        {features.dualSrcBlend, "dual-source blending"},
        {features.depthClamp, "depth clamping"},
        {features.shaderClipDistance, "clip distances"},
        {features.shaderStorageImageWriteWithoutFormat, "storage images without a format"},
    };
    for (const auto& [isMet, name] : needs)
        if (!isMet) return name;
    return nullptr;
}

VkPhysicalDevice chooseGpu(VkInstance instance, const std::function<bool(VkPhysicalDevice)>& hasQueue)
{
    constexpr VkPhysicalDeviceType byWorth[] = {VK_PHYSICAL_DEVICE_TYPE_OTHER, VK_PHYSICAL_DEVICE_TYPE_CPU,
                                                VK_PHYSICAL_DEVICE_TYPE_VIRTUAL_GPU, VK_PHYSICAL_DEVICE_TYPE_INTEGRATED_GPU,
                                                VK_PHYSICAL_DEVICE_TYPE_DISCRETE_GPU};
    VkPhysicalDevice chosen = VK_NULL_HANDLE;
    std::ptrdiff_t best = -1;
    for (const VkPhysicalDevice device : listAll<VkPhysicalDevice>(vkEnumeratePhysicalDevices, instance)) {
        VkPhysicalDeviceProperties properties;
        vkGetPhysicalDeviceProperties(device, &properties);
        if (const char* const lack = hasQueue(device) ? find_lack(device, properties) : "a queue that draws into the window") {
            base::log("Vulkan: %s is passed over, since it lacks %s", properties.deviceName, lack);
            continue;
        }
        const std::ptrdiff_t worth = std::ranges::find(byWorth, properties.deviceType) - byWorth;
        if (worth <= best) continue;
        best = worth;
        chosen = device;
    }
    return chosen;
}

}
