#pragma once

#include "renderer/record/framebuffers/vi.h"

namespace Vantor {

// The console's screen, which begins a line below the picture's address.
inline VI showOnScreen(u32 address)
{
    return {.status = 2,
            .origin = address + 640,
            .width = 320,
            .vSync = 525,
            .hVideo = 0x6C02EC,
            .vVideo = 0x2501FF,
            .xScale = 0x200,
            .yScale = 0x400};
}

}
