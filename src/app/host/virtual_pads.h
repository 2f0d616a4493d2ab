// Controllers that no hand holds. To the rest of the program they are like any that is plugged in.
#pragma once

#include "app/run_settings.h"

namespace dravik {

// Once SDL is there. The scripts and their clock must last as long as the program.
void attach_virtual_pads(const RunSettings& settings, const ScriptClock& clock);

}
