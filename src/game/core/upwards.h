// What the ground floor calls on the floors above it.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> detect_pak_changes;  // after the ports were asked what they hold
extern Routine<void(f32 x, f32 y)> rescale_viewports;

}
