#pragma once

#include "renderer/record/workload.h"

namespace Vantor {

// What shows the picture at this address comes behind all else that the same camera sees.
void drawLast(Workload& workload, u32 pixels);

}
