// Vulkan as the program starts it, and a window as Vulkan sees it.
#pragma once

#include "rhi/vulkan.h"

#include <memory>

struct SDL_Window;

namespace rhi {

using Surface = Owned<VkSurfaceKHR, vkDestroySurfaceKHR, VkInstance>;

class Instance {
    VkInstance handle = nullptr;

    explicit Instance(SDL_Window* window) : window(window) {}
    bool start();

public:
    static std::shared_ptr<const Instance> create(SDL_Window* window);  // null where there is no Vulkan
    ~Instance();
    Instance(const Instance&) = delete;

    SDL_Window* const window;  // null when pictures are only drawn
    operator VkInstance() const { return handle; }
    Surface createSurface() const;  // empty without a window
};

bool hasExtension(const std::vector<VkExtensionProperties>& extensions, const char* name);

}
