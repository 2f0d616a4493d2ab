// In the places of what the program doesn't have yet. Each does nothing and says so once.
#pragma once

#include "os/host.h"

namespace dravik {

// Runs a sound task.
s32 leave_silent(u8* signal_memory, u32 microcode);

void have_no_launcher();

}
