// Lists that suit a game's frames: they are filled and emptied sixty times a second.
#pragma once

#include "guest/memory.h"

#include <array>
#include <vector>

namespace Vantor {

// Values of which the topmost holds. There is always one; a push on a full stack and the last pop do nothing.
template <class T, u32 capacity = 16> class Stack {
    std::array<T, capacity> values{};
    u32 count = 1;

public:
    T& top() { return values[count - 1]; }
    const T& top() const { return values[count - 1]; }
    T* operator->() { return &top(); }
    const T* operator->() const { return &top(); }

    bool push()
    {
        if (count == capacity) return false;
        values[count] = values[count - 1];
        ++count;
        return true;
    }
    bool pop()
    {
        if (count == 1) return false;
        --count;
        return true;
    }
    void reset(const T& value = {})
    {
        count = 1;
        values[0] = value;
    }
};

// Elements that keep their own lists' memory when the whole is emptied. Each has a reset.
template <class T> class Recycled {
    std::vector<T> elements;
    std::size_t count = 0;

public:
    T& add()
    {
        if (count == elements.size()) elements.emplace_back();
        T& element = elements[count++];
        element.reset();
        return element;
    }
    void clear() { count = 0; }

    std::size_t size() const { return count; }
    bool empty() const { return count == 0; }
    T& back() { return elements[count - 1]; }
    const T& back() const { return elements[count - 1]; }
    T& operator[](std::size_t i) { return elements[i]; }
    const T& operator[](std::size_t i) const { return elements[i]; }
    T* begin() { return elements.data(); }
    T* end() { return elements.data() + count; }
    const T* begin() const { return elements.data(); }
    const T* end() const { return elements.data() + count; }
};

}
