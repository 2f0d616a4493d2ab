#include "app/deadline.h"

#include "base/errors.h"
#include "base/log.h"

#include <thread>

namespace dravik {

Deadline::Deadline(std::initializer_list<Share> shares) : current(shares.begin()->name)
{
    Time all{};
    for (const Share& share : shares) all += share.time;
    std::thread([this, all] {
        std::this_thread::sleep_for(all);
        base::log("[dravik] the program's end hung at %s", current.load());
        base::end_program(0);
    }).detach();
}

bool Deadline::wait(const Share& share, const std::function<bool(Time limit)>& step)
{
    begin(share);
    const bool is_through = step(share.time);
    if (!is_through) base::log("[dravik] the program ends without waiting longer for %s", share.name);
    return is_through;
}

}
