// Where the GPU's time goes.
#pragma once

#include "renderer/draw/timing/gpu_profile.h"

#include <string>

namespace dravik {

// Of frames that were collected for so many seconds.
std::string gpu_report(const Vantor::GpuProfile::Frames& frames, int seconds);

}
