// The elements of the race screen.
#pragma once

#include "guest/routine.h"

namespace game {

struct HudElement;
enum class HudResult : s32 { Remove, Keep };
using UpdateElement = HudResult(HudElement& element);

struct HudElement {
    GAP(0x00, 0x0E)
    Small<s16> x, y, depth, width;
    GAP(0x16, 0x18)
    Small<u8> alpha;
    GAP(0x19, 0x1A)
    Small<u8> hidden;
    GAP(0x1B, 0x28)
    Ptr<UpdateElement> update;
    s32 detail;  // tells apart the elements that share an update
    GAP(0x30, 0x40)
};

extern Routine<void(HudElement& element)> register_2d_element;
}
