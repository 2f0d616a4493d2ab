// A display list as text, with the lists that it calls.
#pragma once

#include "guest/memory.h"

#include <cstdio>

namespace dravik {

// Gives the number of commands. A list that calls itself or has no end is cut.
s32 dump_display_list(std::FILE* file, u32 address);

}
