// The cartridge, as the console reads it.
#pragma once

#include "os/messages.h"

#include <span>

namespace miravon {

// The whole image, big-endian. The runtime puts it in before a game starts.
inline std::span<const u8> cartridge;

// What lies behind the image's end reads as zeros.
void copy_from_cartridge(u32 offset, Ptr<void> destination, u32 size);

// What the console does by itself: the game's first code stands in the memory, with what the hardware tells it.
void switch_on(u32 entry_address, u32 installed_memory = 8 << 20);

constexpr s32 dma_read = 0;

// Copies at once and posts a message. The cartridge lies from 0x10000000 on, its save memory from 0x08000000.
void do_dma(Ptr<MessageQueue> queue, Ptr<void> memory, u32 physical_address, u32 size, s32 direction);

// The same for the cartridge alone, whatever region the address names.
extern Routine<s32(Ptr<void> request, s32 priority, s32 direction, u32 device_address, Ptr<void> memory, u32 size,
                   Ptr<MessageQueue> queue)>
    osPiStartDma;
extern Routine<s32(u32 device_address, Ptr<u32> word)> osPiReadIo;

}
