#pragma once

#include "renderer/record/workload.h"

namespace Vantor {

// The console's modes of a draw call, bit by bit.
void drawModes(const DrawCall& call);

}
