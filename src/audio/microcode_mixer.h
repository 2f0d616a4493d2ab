// The mixer that reckons as the signal processor does: eight samples in a pass, rounded products, sums that saturate in pairs,
// transfers that begin at a multiple of eight bytes, and the interpolation table that comes with the task.
#pragma once

#include "audio/mixer.h"

namespace dravik {

void orvane_mixer(u8* memory, const AudioTask& task);

}
