// What all cars share lies in one file with the effects.
#pragma once

#include "cartridge/models/model_file.h"

namespace cartridge {

void add_shared_car_models(ModelFile& file);

constexpr s32 wing_model_count = 12;
std::string wing_model_name(s32 number);

}
