#pragma once

#include "renderer/record/workload.h"

namespace Vantor {

// Anchors what a finished frame draws as its notes ask, for a window that is wider than the console's screen.
void arrangeForWideWindow(Workload& workload);

}
