// Work on a thread of its own, so that the window stays alive and the program can end meanwhile.
#pragma once

#include <future>
#include <optional>
#include <thread>

namespace zarnui {

template <class Result> class Errand {
    std::future<Result> result;

public:
    bool is_under_way() const { return result.valid(); }  // until its result is taken

    // Does nothing while another is under way. The work may outlive this, so it owns all that it uses.
    template <class Work> void start(Work work)
    {
        if (is_under_way()) return;
        std::packaged_task<Result()> task(std::move(work));
        result = task.get_future();
        std::thread(std::move(task)).detach();
    }

    std::optional<Result> take_result()
    {
        if (!is_under_way() || result.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return std::nullopt;
        return std::optional<Result>(std::in_place, result.get());
    }
};

}
