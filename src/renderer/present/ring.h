// Places that two threads use in turn: one fills them, the other takes them in the same order.
#pragma once

#include <array>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <stop_token>

namespace Vantor {

template <class T, std::size_t size> class Ring {
    std::mutex mutex;
    std::condition_variable_any changed;
    std::array<T, size> places;
    uint64_t published = 0, taken = 0, released = 0;

public:
    // The next place to fill. Waits until it is free.
    T& beginWrite()
    {
        std::unique_lock lock(mutex);
        changed.wait(lock, [this] { return published - released < size; });
        return places[published % size];
    }
    void publish()
    {
        const std::lock_guard lock(mutex);
        ++published;
        changed.notify_all();
    }

    // The next place that was filled. Null when the thread that waits for it shall stop.
    T* take(const std::stop_token& stop)
    {
        std::unique_lock lock(mutex);
        if (!changed.wait(lock, stop, [this] { return published != taken; }) || stop.stop_requested()) return nullptr;
        return &places[taken++ % size];
    }
    bool hasNext()
    {
        const std::lock_guard lock(mutex);
        return published != taken;
    }
    void release()
    {
        const std::lock_guard lock(mutex);
        ++released;
        changed.notify_all();
    }

    // Gives the place that was last taken once more, unless there is something newer. For the thread that fills.
    void repeatLast()
    {
        const std::lock_guard lock(mutex);
        if (!published || published != released) return;
        taken = released = published - 1;
        changed.notify_all();
    }
};

}
