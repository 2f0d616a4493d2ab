#include "os/live_records.h"

#include <map>
#include <mutex>

namespace miravon {

using namespace guest;

void keep_live(Ptr<void> record, u32 size)
{
    // The list of all ranges leads through these, so they stay. A record that is created again is listed once.
    static auto& ranges = *new std::map<std::pair<u32, u32>, LiveRange>;
    static std::mutex mutex;
    const std::lock_guard lock(mutex);
    ranges.try_emplace({record.address, size}, record.address, size);
}

}
