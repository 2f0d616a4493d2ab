// One wheel serves all cars and both sides. Its image is the rim.
#pragma once

#include "cartridge/models/model_file.h"

namespace cartridge {

Model wheel_model();
Image rim_image(s32 spokes);  // without spokes it is one that spins too fast to be seen

}
