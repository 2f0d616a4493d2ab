// What the renderer shall draw: lists of commands.
#pragma once

#include "game/core/graphics_commands.h"
#include "guest/routine.h"

namespace game {

// A list that is being written. What no longer fits is left out.
class DisplayList {
    const Live<Ptr<GraphicsCommand>> next;
    const u32 size;  // it begins at a multiple of this

    void put(GraphicsCommand command) const;

public:
    DisplayList(u32 address, u32 size) : next(address), size(size) {}

    void start(Ptr<GraphicsCommand> first) const { next = first; }
    void add(std::span<const GraphicsCommand> commands) const;  // all of them, or none
    void add(std::same_as<GraphicsCommand> auto... commands) const { add(std::array{commands...}); }

    // For the end of a list there is always room.
    void end() const { put(gfx::end); }
    void end_picture(Ptr<GraphicsCommand> last_call) const;

    bool is_open() const { return bool(Ptr<GraphicsCommand>(next)); }
    Ptr<GraphicsCommand> position() const { return next; }
};

// Texts, boxes and all that lies flat on the screen have a list of their own, which is drawn after the scene. The cartridge's own
// code doesn't look where a list ends, and writes much when it sees far.
constexpr u32 list_size = 0x80000;
inline const DisplayList scene_list{0x801497C8, list_size}, screen_list{0x80149438, list_size};

inline const Live<Ptr<GraphicsCommand>> frame_commands{0x801497F4};  // where the scene's list stood when the logic began

// A frame is drawn while the next one is written: they take turns with two slots.
inline const Live<u8> current_slot{0x8015F72D};
Ptr<GraphicsCommand> scene_list_start(), screen_list_start();

// These open the screen's list and close it. It returns where the list begins, and null when none was open.
extern Routine<void()> frame_dl_begin;
extern Routine<Ptr<GraphicsCommand>()> frame_dl_end;

}
