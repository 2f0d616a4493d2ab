// Finds the loops that wait for another thread. Game threads take turns, so whoever waits has to let the others run.
#pragma once

#include "translator/blocks.h"

#include <map>

namespace N64Zarn {

enum class Wait : u8 {
    Surely,          // writes nothing and carries nothing from round to round
    Perhaps,         // reads memory, and nothing shows that it ends by itself
    PerhapsInCalls,  // what it calls may do the reading
};

// By the jump that closes the loop: the block where it stands, and the one that it leads to.
using Waits = std::map<std::pair<s32, s32>, Wait>;

Waits find_waits(const Flow& flow);

}
