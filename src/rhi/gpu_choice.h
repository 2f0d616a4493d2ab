// Which of the PC's GPUs draws the game.
#pragma once

#include "rhi/vulkan.h"

#include <functional>

namespace rhi {

// The best of those that can, or null. The log tells what each of the others lacks.
VkPhysicalDevice chooseGpu(VkInstance instance, const std::function<bool(VkPhysicalDevice)>& hasQueue);

}
