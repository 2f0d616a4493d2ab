// A fault tells where an access begins, but not where it ends.
#pragma once

#include "guest/memory.h"

namespace dravik {

// How many bytes of memory an instruction of the PC reads or writes. Right for what compilers and the translator make of the
// game's loads and stores; of other instructions it is a guess.
std::size_t access_size(const u8* instruction);

}
