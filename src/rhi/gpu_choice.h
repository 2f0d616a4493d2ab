// Which of the PC's GPUs draws the game, and what of it is used.
#pragma once

#include "rhi/vulkan.h"

#include <functional>

namespace rhi {

// The best of those that can, or null. The log tells what each of the others lacks.
VkPhysicalDevice chooseGpu(VkInstance instance, const std::function<bool(VkPhysicalDevice)>& hasQueue);

// Of those that a window offers.
VkFormat choosePresentFormat(const std::vector<VkSurfaceFormatKHR>& offered);

enum class Heap {
    Device,
    Upload,    // written by the program
    Readback,  // read by the program
};

// The types of memory that serve a heap, the best first. `allowed` has a bit for each that may be taken.
std::vector<uint32_t> findMemoryTypes(const VkPhysicalDeviceMemoryProperties& types, uint32_t allowed, Heap heap);

}
