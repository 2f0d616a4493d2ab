#pragma once

#include "renderer/record/framebuffers/vi.h"

namespace Vantor {

// The registers of the console's video interface.
void drawRegisters(const VI& vi);

}
