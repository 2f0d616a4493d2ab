// What a car stands on while it is set up, and the parts that are shown on it.
#pragma once

#include "cartridge/models/model_file.h"

namespace cartridge {

constexpr const char *turntable_model = "turntable", *pedestal_model = "pedestal";
constexpr const char* part_names[]{"engine", "chassis", "hub", "tyre", "gears"};  // each with the number of its model

ModelFile showroom();

}
