#include "os/cartridge.h"

#include "base/errors.h"

#include <cstring>

namespace miravon {

void copy_from_cartridge(u32 offset, Ptr<void> destination, u32 size)
{
    Ptr<u8> place = destination.as<u8>();
    for (u64 from = offset, end = from + size; from < end;) {
        if (place.address % 4 == 0 && from + 4 <= std::min<u64>(end, cartridge.size())) {
            u32 word;
            std::memcpy(&word, &cartridge[from], 4);
            *place.as<u32>() = __builtin_bswap32(word);
            place = place + 4, from += 4;
        } else {
            *place = from < cartridge.size() ? cartridge[from] : 0;
            ++place, ++from;
        }
    }
}

GAME_ROUTINE(0x80008630, s32, osPiStartDma)
(Ptr<void>, s32, s32 direction, u32 device_address, Ptr<void> memory, u32 size, Ptr<MessageQueue> queue)
{
    if (direction != dma_read) base::fail("ROM DMA write unimplemented\n");
    copy_from_cartridge(device_address & 0x0FFFFFFF, memory, size);
    enqueue_external_message(queue, nullptr, Event::Cartridge);
    return 0;
}

constexpr u32 cartridge_start = 0x10000000;

GAME_ROUTINE(0x800081D0, s32, osPiReadIo)(u32 device_address, Ptr<u32> word)
{
    if (device_address & cartridge_start) copy_from_cartridge(device_address & 0x0FFFFFFF, word, 4);
    return 0;
}

}
