// Packs data as the game unpacks them.
#pragma once

#include "base/numbers.h"

#include <vector>

namespace cartridge {

std::vector<u8> pack_deflate(const std::vector<u8>& bytes);
std::vector<u8> pack_lzss(const std::vector<u8>& bytes);

}
