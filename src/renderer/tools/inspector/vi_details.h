#pragma once

#include "renderer/record/vi.h"

namespace Vantor {

// The registers of the console's video interface.
void drawRegisters(const VI& vi);

}
