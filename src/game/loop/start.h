// From the console's first instruction to frames that follow each other.
#pragma once

#include "os/threads.h"

namespace game {

extern Routine<void()> boot_entry;

}
