/*
 * Keeps a window's swap chain in step with its surface and passes its pictures from acquire()
 * through useAcquired() to present(). Those three share current and currentIsDrawn, so a picture
 * is drawn by one list before it can be shown. Errors run through fails(), which notes in outdated
 * how much must be made anew. From then on acquire() gives null until resize() has rebuilt that
 * much.
 */
#include "rhi/swap_chain.h"

#include <algorithm>

#include <SDL_vulkan.h>

namespace rhi {

constexpr uint64_t one_second = 1'000'000'000;
constexpr uint64_t frames_ahead = 2;

// The handle starts empty and outdated starts as WithSurface, so this first resize() makes the
// surface as well as the chain. If either fails, outdated stays set and isReady() is false.
RenderSwapChain::RenderSwapChain(Gpu& gpu, const Instance& instance, Format format, uint32_t textures, bool canWaitForPresents,
                                 bool knowsRefreshRate)
    : gpu(gpu),
      instance(instance),
      format(format),
      wantedTextures(textures),
      canWaitForPresents(canWaitForPresents),
      knowsRefreshRate(knowsRefreshRate),
      handle(gpu.device)
{
    resize();
}

// The members are destroyed after this body, while the device could still be using the textures
// and semaphores, hence the wait. They go in reverse order of declaration, the chain before its
// surface, as Vulkan demands.
RenderSwapChain::~RenderSwapChain() { gpu.waitUntilIdle(); }

uint32_t RenderSwapChain::refreshRate() const
{
    VkRefreshCycleDurationGOOGLE cycle{};
    if (knowsRefreshRate && !targets.empty()) vkGetRefreshCycleDurationGOOGLE(gpu.device, handle, &cycle);
    // The duration is in nanoseconds, and half of it is added to round to the nearest rate.
    // 16,666,667 gives 60, where plain division would give 59. A duration left at zero means
    // unknown.
    return cycle.refreshDuration ? uint32_t((one_second + cycle.refreshDuration / 2) / cycle.refreshDuration) : 0;
}

void RenderSwapChain::setVsync(bool on)
{
    // Setting the same value again costs nothing. The maximum keeps a pending WithSurface from
    // being lowered to Chain.
    if (std::exchange(vsync, on) != on) outdated = std::max(outdated, Chain);
}

VkExtent2D RenderSwapChain::windowExtent(const VkSurfaceCapabilitiesKHR& capabilities) const
{
    if (capabilities.currentExtent.width != ~0u) return capabilities.currentExtent;
    int width = 0, height = 0;  // some window systems leave the size to the program
    SDL_Vulkan_GetDrawableSize(instance.window, &width, &height);
    const VkExtent2D &least = capabilities.minImageExtent, &most = capabilities.maxImageExtent;
    return {std::clamp(uint32_t(width), least.width, most.width), std::clamp(uint32_t(height), least.height, most.height)};
}

bool RenderSwapChain::needsResize() const
{
    VkSurfaceCapabilitiesKHR capabilities{};
    // A failed query counts as a need to resize. This method is const and can't note the error,
    // but resize() asks again and sorts it out through fails().
    if (outdated || vkGetPhysicalDeviceSurfaceCapabilitiesKHR(gpu.physical, surface, &capabilities) != VK_SUCCESS) return true;
    const VkExtent2D now = windowExtent(capabilities);
    return now.width != extent.width || now.height != extent.height;
}

VkPresentModeKHR RenderSwapChain::presentMode() const
{
    const auto modes = listAll<VkPresentModeKHR>(vkGetPhysicalDeviceSurfacePresentModesKHR, gpu.physical, surface);
    // Tried in this order, and only without vsync: mailbox shows the newest picture without
    // tearing, immediate may tear. FIFO is the fallback because every Vulkan surface that can
    // present has it.
    for (const VkPresentModeKHR mode : {VK_PRESENT_MODE_MAILBOX_KHR, VK_PRESENT_MODE_IMMEDIATE_KHR})
        if (!vsync && std::ranges::count(modes, mode)) return mode;
    return VK_PRESENT_MODE_FIFO_KHR;
}

static Owned<VkSemaphore, vkDestroySemaphore> createSemaphore(Gpu& gpu)
{
    constexpr VkSemaphoreCreateInfo info{VK_STRUCTURE_TYPE_SEMAPHORE_CREATE_INFO};
    Owned<VkSemaphore, vkDestroySemaphore> semaphore(gpu.device);
    gpu.failed(vkCreateSemaphore(gpu.device, &info, nullptr, &semaphore), "making a semaphore");
    return semaphore;
}

// Sorts out what an error asks for. A window that changed its size is no fault, and a lost device is its owner's concern.
bool RenderSwapChain::fails(VkResult result, const char* what)
{
    // Positive results such as VK_SUBOPTIMAL_KHR and VK_TIMEOUT are no errors in Vulkan, so they
    // leave the chain in use.
    if (result >= 0) return false;
    outdated = std::max(outdated, result == VK_ERROR_SURFACE_LOST_KHR ? WithSurface : Chain);
    return result == VK_ERROR_OUT_OF_DATE_KHR || gpu.failed(result, what);
}

bool RenderSwapChain::resize()
{
    // Order matters here: the device must be done with the textures before they go, and current
    // points into targets. Pointers that acquire() gave out are invalid from here on.
    gpu.waitUntilIdle();
    targets.clear();
    current = nullptr;
    if (outdated == WithSurface) {
        // Assigning an Owned swaps, so the temporary takes the old chain and destroys it at the
        // end of this statement, before its surface goes.
        handle = Handle(gpu.device);
        surface = Surface();  // the window system may not bear two at once
        surface = instance.createSurface();
    }
    VkSurfaceCapabilitiesKHR capabilities{};
    if (!surface ||
        fails(vkGetPhysicalDeviceSurfaceCapabilitiesKHR(gpu.physical, surface, &capabilities), "asking for the window's size"))
        return false;
    extent = windowExtent(capabilities);
    // Cleared before the chain is made, so that a failure in createChain() can set it again. With
    // an empty window no chain is made, as Vulkan allows no extent of zero; targets stays empty
    // and acquire() gives null.
    outdated = Nothing;
    return empty() || createChain(capabilities);
}

bool RenderSwapChain::createChain(const VkSurfaceCapabilitiesKHR& capabilities)
{
    VkSwapchainCreateInfoKHR info{VK_STRUCTURE_TYPE_SWAPCHAIN_CREATE_INFO_KHR};
    info.surface = surface;
    // The surface's limits win over the wish: 2 wanted with a minimum of 3 gives 3. A maximum of 0
    // means that there is none, so it must not be used to clamp.
    info.minImageCount = std::max(wantedTextures, capabilities.minImageCount);
    if (capabilities.maxImageCount) info.minImageCount = std::min(info.minImageCount, capabilities.maxImageCount);
    info.imageFormat = VkFormat(format);
    info.imageColorSpace = VK_COLOR_SPACE_SRGB_NONLINEAR_KHR;
    info.imageExtent = extent;
    info.imageArrayLayers = 1;
    info.imageUsage =
        VK_IMAGE_USAGE_COLOR_ATTACHMENT_BIT | (capabilities.supportedUsageFlags & VK_IMAGE_USAGE_TRANSFER_SRC_BIT);
    // A display that stands on its side is left to the window system, where that can turn pictures.
    info.preTransform = capabilities.supportedTransforms & VK_SURFACE_TRANSFORM_IDENTITY_BIT_KHR
                            ? VK_SURFACE_TRANSFORM_IDENTITY_BIT_KHR
                            : capabilities.currentTransform;
    info.compositeAlpha = capabilities.supportedCompositeAlpha & VK_COMPOSITE_ALPHA_OPAQUE_BIT_KHR
                              ? VK_COMPOSITE_ALPHA_OPAQUE_BIT_KHR
                              : VK_COMPOSITE_ALPHA_INHERIT_BIT_KHR;
    info.presentMode = presentMode();
    info.clipped = true;
    // Even a failure retires the old chain, which must not be handed over twice.
    const Handle old = std::exchange(handle, Handle(gpu.device));
    // Null on the first call and after a new surface. The old chain lives until this function
    // returns, so it is still there while the new one is made from it.
    info.oldSwapchain = old;
    if (fails(vkCreateSwapchainKHR(gpu.device, &info, nullptr, &handle), "making a swap chain")) return false;
    // Present ids belong to one chain, so the count starts over with it.
    presents = 0;

    for (const VkImage image : listAll<VkImage>(vkGetSwapchainImagesKHR, gpu.device, handle))
        targets.push_back({std::make_unique<RenderTexture>(gpu, image, format, extent.width, extent.height),
                           createSemaphore(gpu), createSemaphore(gpu)});
    // One semaphore more than the targets hold, because acquiring needs one before it is known
    // which texture comes.
    next = createSemaphore(gpu);
    return true;
}

RenderTexture* RenderSwapChain::acquire()
{
    if (gpu.lost || targets.empty() || outdated) return nullptr;
    // Asking again before present() gives the same texture and acquires nothing new.
    if (current) return current->texture.get();
    uint32_t index = 0;
    const VkResult result = vkAcquireNextImageKHR(gpu.device, handle, one_second, next, nullptr, &index);
    // A timeout is no error to fails(), so it is tested apart. It gives null without marking the
    // chain outdated, and the next call simply tries again.
    if (fails(result, "acquiring a picture") || result == VK_TIMEOUT) return nullptr;
    current = &targets[index];
    // Who drew into this texture before has long finished, and so has the wait for its semaphore.
    std::swap(next, current->acquired);
    currentIsDrawn = false;
    current->texture->layout = TextureLayout::Undefined;
    // Naming all stages makes the first barrier follow the wait for the semaphore, at whatever
    // stage the list waits. No access is named, since the old content is dropped with the layout.
    current->texture->lastUse = {VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT, VK_ACCESS_2_NONE};
    return current->texture.get();
}

bool RenderSwapChain::useAcquired(VkSemaphore& acquired, VkSemaphore& drawn)
{
    // Gives the pair once per acquired texture, as one signal of such a semaphore can satisfy only
    // one wait. On false both arguments are left as they were.
    if (!current || currentIsDrawn) return false;
    acquired = current->acquired;
    drawn = current->drawn;
    currentIsDrawn = true;
    return true;
}

bool RenderSwapChain::present()
{
    // Without a list that drew, nothing would signal the semaphore that the present waits for.
    if (!current || !currentIsDrawn || gpu.lost) return false;
    // The position in targets is Vulkan's index of the picture, since createChain() filled it in
    // the order listed.
    const uint32_t index = uint32_t(current - targets.data());
    const VkSemaphore drawn = current->drawn;
    const VkSwapchainKHR chain = handle;
    // Given up before the result is known, so even after a failed present the next frame has to
    // acquire anew.
    current = nullptr;
    ++presents;
    VkPresentIdKHR id{VK_STRUCTURE_TYPE_PRESENT_ID_KHR, nullptr, 1, &presents};
    VkPresentInfoKHR info{VK_STRUCTURE_TYPE_PRESENT_INFO_KHR};
    if (canWaitForPresents) info.pNext = &id;
    info.waitSemaphoreCount = 1;
    info.pWaitSemaphores = &drawn;
    info.swapchainCount = 1;
    info.pSwapchains = &chain;
    info.pImageIndices = &index;
    // Vulkan lets only one thread at a time use a queue, and others may hold this one.
    const std::lock_guard lock(gpu.presentQueue().mutex);
    const VkResult result = vkQueuePresentKHR(gpu.presentQueue().handle, &info);
    return !fails(result, "presenting");
}

void RenderSwapChain::waitForPresents()
{
    // After 5 presents this waits for id 4, after 2 for id 1. With fewer there is nothing to wait
    // for, and with none the subtraction below would wrap round.
    if (!canWaitForPresents || !handle || gpu.lost || presents < frames_ahead) return;
    fails(vkWaitForPresentKHR(gpu.device, handle, presents + 1 - frames_ahead, one_second), "waiting for a present");
}

}
