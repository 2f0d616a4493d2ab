// The frames that are shown of one workload, on their way from the thread that draws them to the one that shows them.
#pragma once

#include "renderer/draw/targets/render_target.h"
#include "renderer/present/frames/frame_times.h"

#include <condition_variable>
#include <deque>
#include <stop_token>

namespace Vantor {

struct ShownFrame {
    std::shared_ptr<RenderTarget> picture;  // null for the one that the game has drawn into
    u32 address = 0;                        // of the game's picture that it stands for
    Clock::duration interval{};             // at least so long after the frame before

    // For those who follow frames: the workload, and which of its frames it is.
    u64 workload = 0;
    u32 index = 0, count = 1;
};

class PresentProgress {
    std::mutex mutex;
    std::condition_variable_any changed;
    std::deque<ShownFrame> frames;   // that wait
    std::optional<ShownFrame> last;  // that was taken; the pictures of those before it are free again
    bool ended = false;

public:
    void add(ShownFrame frame)
    {
        const std::lock_guard lock(mutex);
        frames.push_back(std::move(frame));
        changed.notify_all();
    }
    void end()
    {
        const std::lock_guard lock(mutex);
        ended = true;
        changed.notify_all();
    }

    bool isDrawn()
    {
        const std::lock_guard lock(mutex);
        return ended || !frames.empty();
    }

    std::size_t waiting()
    {
        const std::lock_guard lock(mutex);
        return frames.size();
    }

    // Waits for the next frame. Nothing when there is none, or the thread shall stop. Whoever presents the workload again shows
    // its last frame.
    std::optional<ShownFrame> next(bool isFirst, const std::stop_token& stop)
    {
        std::unique_lock lock(mutex);
        changed.wait(lock, stop, [this] { return !frames.empty() || ended; });
        if (stop.stop_requested()) return {};
        if (frames.empty()) return isFirst ? last : std::nullopt;
        last = std::move(frames.front());
        frames.pop_front();
        return last;
    }
};

}
