// Carries values from any thread to the one that owns the mailbox, in the order in which they were pushed.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>

namespace base {

template <class T> class Mailbox {
    std::mutex mutex;
    std::condition_variable changed;
    std::deque<T> values;
    std::atomic<bool> holds_values = false;  // lets a poll of an empty mailbox do without the lock
    bool closed = false;

    std::optional<T> take()
    {
        if (values.empty()) return {};
        std::optional<T> value = std::move(values.front());
        values.pop_front();
        holds_values = !values.empty();
        return value;
    }
    auto ready()
    {
        return [this] { return closed || !values.empty(); };
    }

public:
    void push(T value)
    {
        {
            const std::lock_guard lock(mutex);
            if (closed) return;
            values.push_back(std::move(value));
            holds_values = true;
        }
        changed.notify_one();
    }

    // Nobody waits for a closed mailbox any more, and nothing is added. What it still holds can be taken.
    void close()
    {
        {
            const std::lock_guard lock(mutex);
            closed = true;
        }
        changed.notify_all();
    }

    void close_and_clear()
    {
        close();
        const std::lock_guard lock(mutex);
        values.clear();
        holds_values = false;
    }

    bool is_closed()
    {
        const std::lock_guard lock(mutex);
        return closed && values.empty();
    }

    std::optional<T> try_pop()
    {
        if (!holds_values) return {};
        const std::lock_guard lock(mutex);
        return take();
    }

    // Nothing comes back once the mailbox is closed and empty.
    std::optional<T> pop()
    {
        std::unique_lock lock(mutex);
        changed.wait(lock, ready());
        return take();
    }

    std::optional<T> pop_until(std::chrono::steady_clock::time_point end)
    {
        std::unique_lock lock(mutex);
        changed.wait_until(lock, end, ready());
        return take();
    }
};

}
