// The console's picture: which part of the memory is shown, how, and the retrace that beats the game's time.
#pragma once

#include "os/messages.h"

namespace miravon {

struct OSViMode {
    u32 type;
    u32 control, width, burst, vertical_sync, horizontal_sync, leap, horizontal_start, x_scale, current_line;
    struct Field {
        u32 origin, y_scale, vertical_start, vertical_burst, vertical_interrupt;
    } fields[2];
};
static_assert(sizeof(OSViMode) == 80);

extern Routine<void(Ptr<OSViMode> mode)> osViSetMode;
extern Routine<void(u8 black)> osViBlack;
extern Routine<void(u32 features)> osViSetSpecialFeatures;
extern Routine<void(Ptr<MessageQueue> queue, Message message, u32 retraces)> osViSetEvent;  // posted every so many retraces
extern Routine<void(Ptr<void> framebuffer)> osViSwapBuffer;                                 // with the next retrace
extern Routine<Ptr<void>()> osViGetCurrentFramebuffer, osViGetNextFramebuffer;

}
