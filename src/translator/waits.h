// Finds the loops that only wait: for another thread, or for one until they have counted to a limit. They let others run at once.
#pragma once

#include "translator/blocks.h"

#include <map>

namespace N64Zarn {

enum class Wait : u8 {
    ForEver,        // carries nothing from round to round
    WithATimeLimit  // but its counters
};

// By the jump that closes the loop: the block where it stands, and the one that it leads to.
using Waits = std::map<std::pair<s32, s32>, Wait>;

Waits find_waits(const Flow& flow);

}
