// The textures that a window shows.
#pragma once

#include "rhi/command_list.h"
#include "rhi/instance.h"

namespace rhi {

// Belongs to one thread. For each frame: acquire a texture, run a list that draws into it and leaves it in the layout Present,
// then present it.
class RenderSwapChain {
    using Semaphore = Owned<VkSemaphore, vkDestroySemaphore>;
    using Handle = Owned<VkSwapchainKHR, vkDestroySwapchainKHR>;

    Gpu& gpu;
    const Instance& instance;
    Surface surface;
    const Format format;
    const uint32_t wantedTextures;
    const bool canWaitForPresents, knowsRefreshRate;
    Handle handle;
    VkExtent2D extent{};
    bool vsync = true;
    enum Outdated { Nothing, Chain, WithSurface } outdated = WithSurface;  // is made anew by the next resize

    struct Target {
        std::unique_ptr<RenderTexture> texture;
        Semaphore acquired, drawn;
    };
    std::vector<Target> targets;
    Semaphore next;             // for the next texture that is acquired
    Target* current = nullptr;  // acquired, and not presented yet
    bool currentIsDrawn = false;
    uint64_t presents = 0;

    VkExtent2D windowExtent(const VkSurfaceCapabilitiesKHR& capabilities) const;
    VkPresentModeKHR presentMode() const;
    bool fails(VkResult result, const char* what);
    bool createChain(const VkSurfaceCapabilitiesKHR& capabilities);

public:
    RenderSwapChain(Gpu& gpu, const Instance& instance, Format format, uint32_t textures, bool canWaitForPresents,
                    bool knowsRefreshRate);
    ~RenderSwapChain();

    bool isReady() const { return !outdated; }
    bool empty() const { return !extent.width || !extent.height; }  // as while the window is minimised
    uint32_t width() const { return extent.width; }
    uint32_t height() const { return extent.height; }
    uint32_t refreshRate() const;  // 0 where the device can't tell

    void setVsync(bool on);  // with the next resize, which it makes necessary
    bool needsResize() const;
    bool resize();             // the textures are new afterwards
    RenderTexture* acquire();  // null when there is none: the chain may need a resize
    bool present();            // some drivers wait for the display here; see Capabilities::presentQueue
    void waitForPresents();    // until the window shows the present before the last one, where the device can tell

    bool useAcquired(VkSemaphore& acquired, VkSemaphore& drawn);  // for the list that draws
};

}
