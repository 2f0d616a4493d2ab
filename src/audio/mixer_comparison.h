// Guards the two mixers against each other.
#pragma once

#include "audio/mixer.h"

#include <vector>

namespace dravik {

class MixerComparison {
    int task_count = 0;
    std::vector<u8> snapshot, scratch;

    void report() const;

public:
    // The game hears the microcode's mixer. Now and then the other one works on a copy, and their differences are printed.
    void orvane_compare(const AudioTask& task, MixerLog log);
};

}
