#include "audio/task_mixer.h"

#include "audio/high_level_mixer.h"
#include "audio/microcode_mixer.h"

namespace dravik {

void TaskMixer::run(const AudioTask& task, bool wants_high_quality)
{
    const bool is_active = orvane_hires_mix_active(wants_high_quality);
    if (is_active && !hires) hires.emplace(hires_output);
    if (!is_active && hires) {
        hires.reset();
        hires_output.forget();
    }

    const MixerLog log(orvane_log_sink);
    switch (mode) {
    case OrvaneMode::Default:
    case OrvaneMode::Native: return orvane_v1_task(guest::memory, task, hires ? &*hires : nullptr, log);
    case OrvaneMode::Microcode: return orvane_mixer(guest::memory, task);
    case OrvaneMode::Compare: return comparison.orvane_compare(task, log);
    }
}

}
