// The frames that are shown of one workload, on their way from the thread that draws them to the one that shows them.
#pragma once

#include "renderer/draw/render_target.h"
#include "renderer/present/frame_times.h"

#include <condition_variable>
#include <stop_token>

namespace Vantor {

struct ShownFrame {
    std::shared_ptr<RenderTarget> picture;  // null for the one that the game has drawn into
    Clock::duration interval{};             // at least so long after the frame before
};

class PresentProgress {
    std::mutex mutex;
    std::condition_variable_any changed;
    std::vector<ShownFrame> frames;
    std::size_t shown = 0;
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

    // Whoever presents the workload again shows its last frame.
    void beginPresent()
    {
        const std::lock_guard lock(mutex);
        if (shown && shown == frames.size()) --shown;
    }

    // Waits for the next frame. Nothing when there is none, or the thread shall stop.
    std::optional<ShownFrame> next(const std::stop_token& stop)
    {
        std::unique_lock lock(mutex);
        changed.wait(lock, stop, [this] { return shown < frames.size() || ended; });
        if (stop.stop_requested() || shown == frames.size()) return {};
        return frames[shown++];
    }
};

}
