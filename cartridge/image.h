// Puts the data of all subjects together.
#pragma once

#include "guest/table.h"

#include <vector>

namespace cartridge {

using guest::Section;

// Into the console's memory, which must be empty there, as the game has it once this overlay is loaded.
void write_to_memory(Section overlay = Section::FrontEnd);

// The whole image, big-endian. It takes the console's memory for its work.
std::vector<u8> build_image();

}
