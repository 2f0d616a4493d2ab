/*
 * Starts Vulkan through volk and makes surfaces for the window. create() hands out an instance
 * only once start() has loaded the library, gathered the extensions and made the handle; otherwise
 * the caller gets null. A Surface keeps just the bare VkInstance, so it must go before the last
 * shared pointer to the instance does.
 */
#include "rhi/instance.h"

#include "base/log.h"

#include <algorithm>
#include <cstring>

#include <SDL_vulkan.h>

namespace rhi {

bool hasExtension(const std::vector<VkExtensionProperties>& extensions, const char* name)
{
    return std::ranges::any_of(extensions, [&](const auto& found) { return std::strcmp(found.extensionName, name) == 0; });
}

std::shared_ptr<const Instance> Instance::create(SDL_Window* window)
{
    const std::shared_ptr<Instance> instance(new Instance(window));
    return instance->start() ? instance : nullptr;
}

Instance::~Instance()
{
    // volk fills in vkDestroyInstance only with volkLoadInstance, so after a failed start there is
    // neither a handle nor a function to call.
    if (handle) vkDestroyInstance(handle, nullptr);
}

bool Instance::start()
{
    // This is the version of the loader; a GPU may still offer less.
    if (volkInitialize() != VK_SUCCESS || volkGetInstanceVersion() < VK_API_VERSION_1_3) return false;
    std::vector<const char*> names;
    if (window) {
        unsigned int count = 0;
        if (!SDL_Vulkan_GetInstanceExtensions(window, &count, nullptr)) return false;
        names.resize(count);
        SDL_Vulkan_GetInstanceExtensions(window, &count, names.data());
    }
    const auto extensions = listAll<VkExtensionProperties>(vkEnumerateInstanceExtensionProperties, nullptr);
    // Optional: without it the function that RenderTexture::setName looks for stays null, and
    // textures go unnamed.
    if (hasExtension(extensions, VK_EXT_DEBUG_UTILS_EXTENSION_NAME)) names.push_back(VK_EXT_DEBUG_UTILS_EXTENSION_NAME);

    VkApplicationInfo application{VK_STRUCTURE_TYPE_APPLICATION_INFO};
    application.apiVersion = VK_API_VERSION_1_3;
    VkInstanceCreateInfo info{VK_STRUCTURE_TYPE_INSTANCE_CREATE_INFO};
    info.pApplicationInfo = &application;
    info.enabledExtensionCount = uint32_t(names.size());
    info.ppEnabledExtensionNames = names.data();
    if (const VkResult result = vkCreateInstance(&info, nullptr, &handle); result != VK_SUCCESS) {
        base::log("Vulkan: starting failed (%d)", result);
        return false;
    }
    volkLoadInstance(handle);
    return true;
}

Surface Instance::createSurface() const
{
    Surface surface(handle);
    if (window && !SDL_Vulkan_CreateSurface(window, handle, &surface))
        base::log_once(std::string("Vulkan: the window can't be drawn into: ") + SDL_GetError());
    return surface;
}

}
