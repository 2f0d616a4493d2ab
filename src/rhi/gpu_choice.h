// Which of the PC's GPUs draws the game, and what of it is used.
#pragma once

#include "rhi/vulkan.h"

#include <string>

namespace rhi {

struct GpuCandidate {
    VkPhysicalDevice physical;
    uint32_t queueFamily;  // that does everything
    std::string name;
    bool isProcessor;       // the PC's own, with a driver that draws
    VkFormat windowFormat;  // undefined without a window
};

// Those that can draw into the window, if there is one. The best comes first. The log tells what each of the others lacks.
std::vector<GpuCandidate> findGpus(VkInstance instance, VkSurfaceKHR window);

// Of those that a window offers.
VkFormat choosePresentFormat(const std::vector<VkSurfaceFormatKHR>& offered);

// In bytes, without what the PC's processor uses too.
uint64_t countDedicatedMemory(VkPhysicalDeviceType type, const VkPhysicalDeviceMemoryProperties& memory);

enum class Heap {
    Device,
    Upload,    // written by the program
    Readback,  // read by the program
};

// The types of memory that serve a heap, the best first. `allowed` has a bit for each that may be taken.
std::vector<uint32_t> findMemoryTypes(const VkPhysicalDeviceMemoryProperties& types, uint32_t allowed, Heap heap);

}
