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
template <class T, const auto& destroy, class Parent = VkDevice> class Owned {
    Parent parent;
    T object = VK_NULL_HANDLE;

public:
    explicit Owned(Parent parent = nullptr) : parent(parent) {}
    Owned(Owned&& other) noexcept : parent(other.parent), object(std::exchange(other.object, VK_NULL_HANDLE)) {}
    Owned& operator=(Owned&& other) noexcept
    {
        std::swap(parent, other.parent);
        std::swap(object, other.object);
        return *this;
    }
    ~Owned()
    {
        if (object) destroy(parent, object, nullptr);
    }

    operator T() const { return object; }
    T* operator&() { return &object; }
};

}
