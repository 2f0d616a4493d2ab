// What recording a race of six cars for the rewind costs, beside merely comparing the same bytes.

#include "enhancements/rewind.h"
#include "bench/game.h"
#include "bench/report.h"
#include "bench/time.h"
#include "enhancements/memory_history.h"
#include "enhancements/race_memory.h"

#include <cstring>

using namespace game;
using namespace dravik;

// Two copies that are equal, so that memcmp goes to their end. A frame's work has passed since it last saw them.
static void compare(std::size_t size)
{
    static const std::vector<u8> one(size, 1), other = one;
    if (std::memcmp(one.data(), other.data(), size) != 0) give_up("The copies differ");
}

static void follow_frame()
{
    constexpr std::size_t measured = 480;
    if (state_flags == state_start_screen) ask_for_race(1);
    if (state_flags != state_race_runs) return;

    static const std::vector<MemoryRange> ranges = race_memory();
    static MemoryHistory history(ranges, most_rewind_bytes);
    static const std::size_t empty = history.bytes();
    static double recording = 0, comparing = 0;
    std::size_t size = 0;
    for (const auto [start, end] : ranges) size += end - start;

    recording += thread_milliseconds([] { history.record(); });
    comparing += thread_milliseconds([&] { compare(size); });
    if (history.records() <= measured) return;

    const std::size_t record = (history.bytes() - empty) / measured;
    report("recording a frame for the rewind", recording / measured, "ms", at_most(0.3));
    report("comparing the same bytes by memcmp", comparing / measured, "ms");
    report("a minute of it", double(empty + record * longest_rewind) / 1e6, "MB", at_most(double(most_rewind_bytes) / 1e6));
    std::_Exit(0);
}

int main()
{
    rewind_frame_hook = follow_frame;
    DrivingHost host;
    run_game(host);
}
