#pragma once

#include <condition_variable>
#include <mutex>
#include <stop_token>

namespace Vantor {

// A value that some threads set and others copy.
template <class T> class Shared {
    mutable std::mutex mutex;
    mutable std::condition_variable_any changed;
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
        changed.notify_all();
    }
    void change(auto function)
    {
        const std::lock_guard lock(mutex);
        function(value);
        changed.notify_all();
    }

    // Until it is as the caller wants it. False when the caller's thread shall stop.
    bool waitUntil(const auto& isWanted, const std::stop_token& stop) const
    {
        std::unique_lock lock(mutex);
        return changed.wait(lock, stop, [&] { return isWanted(value); }) && !stop.stop_requested();
    }
};

}
