// Gives each audio task to the mixer that was chosen. For one thread.
#pragma once

#include "audio/hires/hires_mix.h"
#include "audio/mixer_comparison.h"
#include "audio/sound_options.h"

namespace dravik {

class TaskMixer {
    const OrvaneMode mode;
    HiresOutput& hires_output;
    std::optional<HiresMix> hires;  // only while it is heard
    MixerComparison comparison;

public:
    LogSink* orvane_log_sink = nullptr;  // whoever sets it is told each step of the high-level mixer

    TaskMixer(OrvaneMode mode, HiresOutput& hires_output) : mode(mode), hires_output(hires_output) {}

    // Of any thread: whether there is a mix in high quality when the player wants one.
    bool orvane_hires_mix_active(bool is_wanted) const { return is_wanted && mode == OrvaneMode::Default; }

    void run(const AudioTask& task, bool wants_high_quality);
};

}
