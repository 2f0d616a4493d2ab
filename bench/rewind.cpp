// What recording a race of six cars for the rewind costs, beside merely comparing the same bytes.

#include "enhancements/rewind.h"
#include "bench/game.h"
#include "bench/report.h"
#include "enhancements/memory_history.h"
#include "enhancements/race_memory.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/menus/bindings.h"

#include <cstdio>
#include <cstring>
#include <ctime>

using namespace game;
using namespace dravik;

namespace {

struct DrivingHost : BlindHost {
    std::optional<HostInput> get_input(s32) override { return HostInput{.buttons = 0x8000}; }
};

}

static double thread_milliseconds()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return 1e3 * double(time.tv_sec) + double(time.tv_nsec) / 1e6;
}

// Two copies that are equal, so that memcmp goes to their end. A frame's work has passed since it last saw them.
static double compare(std::size_t size)
{
    static const std::vector<u8> one(size, 1), other = one;
    const double start = thread_milliseconds();
    if (std::memcmp(one.data(), other.data(), size) != 0) std::abort();
    return thread_milliseconds() - start;
}

static void follow_frame()
{
    constexpr std::size_t measured = 480;
    if (state_flags == state_start_screen) {
        player_count = 1;
        player_inputs[0].port = 0;
        save_race_profile(true);
        request_game_state(state_race_load);
    }
    if (state_flags != state_race_runs) return;

    static const std::vector<MemoryRange> ranges = race_memory();
    static MemoryHistory history(ranges, most_rewind_bytes);
    static const std::size_t empty = history.bytes();
    static double recording = 0, comparing = 0;
    std::size_t size = 0;
    for (const auto [start, end] : ranges) size += end - start;

    const double start = thread_milliseconds();
    history.record();
    recording += thread_milliseconds() - start;
    comparing += compare(size);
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
    start_game(host);
    std::this_thread::sleep_for(std::chrono::minutes(2));
    std::_Exit(1);
}
