// Compresses samples as the mixer reads them: to five bits each.
#pragma once

#include "cartridge/data.h"

#include <span>

namespace cartridge::sound {

// A codebook, then the groups of frames.
File encode_adpcm(std::span<const s16> values);

}
