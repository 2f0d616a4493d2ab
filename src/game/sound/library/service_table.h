// The library doesn't touch the console's devices or the heap itself: the game gives it a table of routines for that.
#pragma once

#include "os/devices.h"

#include <vector>

namespace game {

struct RomDmaRequest {
    u32 size;
    u32 cartridge_address;
    Ptr<void> destination;
};

struct SoundServices {
    Ptr<void(const OSTask& task)> start_task;
    Ptr<void()> wait_for_task;
    Ptr<u32(Ptr<void()> callback)> start_frames;
    Ptr<void(Ptr<void()> callback)> stop_frames;
    Ptr<bool(Ptr<RomDmaRequest> requests, u16 count, Ptr<MessageQueue> done)> start_transfers;
    Ptr<u32(u32 offset)> cartridge_address;
    Ptr<Ptr<void>(u32 size, u32 alignment)> allocate;  // 0 for any
    Ptr<void(Ptr<void> block)> free;
};
extern Routine<void(const SoundServices& services)> sound_set_hw_callbacks;  // before anything else

}

namespace game::synth {

inline const Live<SoundServices> services{0x80038000};

constexpr bool is_in_memory(u32 address) { return address >> 28 == memory_start >> 28; }
extern Routine<u32(u32 address_or_offset)> sound_resolve_address;

// Blocks of the heap that are given back together.
class Blocks {
public:
    // Zeroed, or null without room.
    template <class T> Ptr<T> take(u64 count = 1, u32 alignment = 0)
    {
        return take_bytes(count * sizeof(T), alignment).template as<T>();
    }
    bool lacks_any() const { return lacks; }
    void give_back();

private:
    Ptr<void> take_bytes(u64 size, u32 alignment);

    std::vector<Ptr<void>> taken;
    bool lacks = false;
};

}
