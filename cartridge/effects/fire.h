// Sparks, bursts and their flash, smoke and dust.
#pragma once

#include "cartridge/models/model_file.h"

namespace cartridge {

Model sparks_model();
Image sparks_image(s32 step);  // they grow in the first three, and flicker in the others

constexpr const char* puff_image_name = "puff";
Image puff_image();
constexpr const char* dust_image_name = "dust";  // of each track
Image dust_image(const Colour& ground);
Model burst_model(s32 step);
Model flash_model();

}
