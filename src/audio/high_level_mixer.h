// The mixer that players hear. It cuts off what its products have behind the point.
#pragma once

#include "audio/mixer.h"

namespace dravik {

void orvane_v1_task(u8* memory, const AudioTask& task, HiresMix* hires = nullptr, MixerLog log = {});

}
