#pragma once

#include <mutex>

namespace Vantor {

// A value that some threads set and others copy.
template <class T> class Shared {
    mutable std::mutex mutex;
    T value;

public:
    explicit Shared(T value = {}) : value(std::move(value)) {}
    T get() const
    {
        const std::lock_guard lock(mutex);
        return value;
    }
    void set(const T& next)
    {
        const std::lock_guard lock(mutex);
        value = next;
    }
    void change(auto function)
    {
        const std::lock_guard lock(mutex);
        function(value);
    }
};

}
