// The console's picture: which part of the memory is shown, how, and the retrace that beats the game's time.
#pragma once

#include "os/messages.h"

#include <atomic>

namespace miravon {

struct OSViMode {
    u32 type;
    u32 control, width, burst, vertical_sync, horizontal_sync, leap, horizontal_start, x_scale, current_line;
    struct Field {
        u32 origin, y_scale, vertical_start, vertical_burst, vertical_interrupt;
    } fields[2];
};
static_assert(sizeof(OSViMode) == 80);

// What the console's video interface is told at each retrace.
struct VideoRegisters {
    u32 status, origin, width, interrupt_line, current_line, burst, vertical_sync, horizontal_sync, leap;
    u32 horizontal_start, vertical_start, vertical_burst, x_scale, y_scale;
    s32 right, down;  // no registers: how far the player moves the picture, in its own pixels and lines
};

extern Routine<void(Ptr<OSViMode> mode)> osViSetMode;
extern Routine<void(u8 black)> osViBlack;
extern Routine<void(u32 features)> osViSetSpecialFeatures;
extern Routine<void(Ptr<MessageQueue> queue, Message message, u32 retraces)> osViSetEvent;  // posted every so many retraces
extern Routine<void(Ptr<void> framebuffer)> osViSwapBuffer;                                 // with the next retrace
extern Routine<Ptr<void>()> osViGetCurrentFramebuffer, osViGetNextFramebuffer;

// Until a game runs, a blank picture stands in for its own, so that the launcher is drawn.
inline std::atomic<bool> game_is_running = false;

void move_picture(s32 right, s32 down);  // with the next retrace

void set_vi_refresh_rate(u32 rate);  // retraces a second, 60 at first
u32 get_display_refresh_rate();

}
