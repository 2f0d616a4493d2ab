// Vulkan's functions, and owners for its objects.
#pragma once

#include <volk.h>

#include <utility>
#include <vector>

namespace rhi {

// Everything that one of Vulkan's functions lists. Asked without room, such a function tells how much there is.
template <class T, class... Given> std::vector<T> listAll(auto function, const Given&... given)
{
    uint32_t count = 0;
    function(given..., &count, nullptr);
    std::vector<T> found(count);
    function(given..., &count, found.data());
    found.resize(count);
    return found;
}

// A Vulkan object that is destroyed with its owner.
template <class T, const auto& destroy> class Owned {
    VkDevice device;
    T object = VK_NULL_HANDLE;

public:
    explicit Owned(VkDevice device = nullptr) : device(device) {}
    Owned(Owned&& other) noexcept : device(other.device), object(std::exchange(other.object, VK_NULL_HANDLE)) {}
    Owned& operator=(Owned&& other) noexcept
    {
        std::swap(device, other.device);
        std::swap(object, other.object);
        return *this;
    }
    ~Owned()
    {
        if (object) destroy(device, object, nullptr);
    }

    operator T() const { return object; }
    T* operator&() { return &object; }
};

}
