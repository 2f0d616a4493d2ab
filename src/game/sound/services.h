// What the sound library needs of the game: the signal processor, its beat, data from the cartridge, memory.
#pragma once

#include "game/core/devices/scheduler.h"
#include "game/sound/library/service_table.h"

namespace game {

// The threads that beat the library's time and read its data. The start of the sound system creates them.
extern Routine<void(u32)> sound_frame_thread, dma_queue_thread;

inline constexpr Global<MessageQueue> sound_task_done{0x80152750};

// The library calls these by their places in a table.
extern Routine<void(const OSTask& task)> start_sound_rsp_task;
extern Routine<void()> wait_sound_rsp_task;
extern Routine<u32(Ptr<void()> callback)> set_sound_frame_callback;  // called with each retrace
extern Routine<void(Ptr<void()> callback)> clear_sound_frame_callback;
extern Routine<bool(Ptr<RomDmaRequest> requests, u16 count, Ptr<MessageQueue> done)> dma_queue_submit;  // one batch at a time
extern Routine<u32(u32 offset)> rom_to_cart_address;
extern Routine<Ptr<void>(u32 size, u32 alignment)> sound_mem_alloc;  // null without room
extern Routine<void(Ptr<void> data)> sound_mem_free;

}
