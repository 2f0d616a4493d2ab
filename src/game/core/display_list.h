// What the renderer shall draw: lists of commands, two words each.
#pragma once

#include "guest/routine.h"

namespace game {

struct GraphicsCommand {
    u32 high, low;
};

// A list that is being written. What no longer fits is left out.
class DisplayList {
    const Live<Ptr<GraphicsCommand>> next;

    void put(u32 high, u32 low) const;

public:
    explicit DisplayList(u32 address) : next(address) {}

    void start(Ptr<GraphicsCommand> first) const { next = first; }
    void add(u32 high, u32 low) const;
    void sync() const { add(0xE7000000, 0); }
    void call(Ptr<GraphicsCommand> list) const { add(0xDE000000, list.address); }

    // Of the current fill colour. The last column and line belong to it.
    void fill(s32 left, s32 top, s32 right, s32 bottom) const;

    // For the end of a list there is always room.
    void end() const { put(0xDF000000, 0); }
    void end_picture(Ptr<GraphicsCommand> last_call) const;

    bool is_open() const { return bool(Ptr<GraphicsCommand>(next)); }
    Ptr<GraphicsCommand> position() const { return next; }
};

// Texts, boxes and all that lies flat on the screen have a list of their own, which is drawn after the scene.
inline const DisplayList scene_list{0x801497C8}, screen_list{0x80149438};

inline const Live<Ptr<GraphicsCommand>> frame_commands{0x801497F4};  // where the scene's list stood when the logic began

// A frame is drawn while the next one is written: they take turns with two slots.
inline const Live<u8> current_slot{0x8015F72D};
Ptr<GraphicsCommand> scene_list_start(), screen_list_start();

// These open the screen's list and close it. It returns where the list begins, and null when none was open.
extern Routine<void()> frame_dl_begin;
extern Routine<Ptr<GraphicsCommand>()> frame_dl_end;

}
