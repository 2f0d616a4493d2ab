// What the game's threads have done so far, and the reports that tell it.
#pragma once

#include "enhancements/music_tick.h"

#include <functional>

namespace dravik {

// What other rooms count. It is read from the threads that report.
struct ProbeSources {
    std::function<void()> print_sound_report;
    const std::atomic<u64>& controller_reads;
    MusicTickCounts& music;
};

class Probes {
    const ProbeSources sources;

public:
    // From now on the messages of the game's scheduler are counted.
    explicit Probes(ProbeSources sources);

    // Until the scheduler has its first message: before that, the game's memory is still being filled.
    void wait_for_game() const;

    void print_stats_report() const;
    void dump_all_stacks() const;  // the game's functions in each other thread, and then the statistics
};

}
