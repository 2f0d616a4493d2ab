#include "os/cartridge.h"

#include "base/errors.h"
#include "guest/table.h"

#include <algorithm>

namespace miravon {

void copy_from_cartridge(u32 offset, Ptr<void> destination, u32 size)
{
    const auto bytes = cartridge.subspan(std::min<std::size_t>(offset, cartridge.size()));
    const u32 present = u32(std::min<std::size_t>(size, bytes.size()));
    write_bytes(destination, bytes.first(present));
    for (u32 i = present; i < size; ++i) destination.as<u8>()[i] = 0;
}

void switch_on(u32 entry_address, u32 installed_memory)
{
    constexpr u32 boot_code_rom = 0x1000, boot_code_size = 0x100000;
    zarn::overlays::init_overlays();
    zarn::overlays::load_overlays(boot_code_rom, entry_address, boot_code_size);
    copy_from_cartridge(boot_code_rom, Ptr<void>(entry_address), boot_code_size);

    const Global<u32> television_type{0x80000300}, cartridge_address{0x80000308}, memory_size{0x80000318};
    television_type = 1;  // NTSC
    cartridge_address = 0xB0000000;
    memory_size = installed_memory;
}

GAME_ROUTINE(0x80008630, s32, osPiStartDma)
(Ptr<void>, s32, s32 direction, u32 device_address, Ptr<void> memory, u32 size, Ptr<MessageQueue> queue)
{
    if (direction != dma_read) base::fail("ROM DMA write unimplemented");
    copy_from_cartridge(device_address & 0x0FFFFFFF, memory, size);
    enqueue_external_message({.queue = queue});
    return 0;
}

constexpr u32 cartridge_start = 0x10000000;

GAME_ROUTINE(0x800081D0, s32, osPiReadIo)(u32 device_address, Ptr<u32> word)
{
    if (device_address & cartridge_start) copy_from_cartridge(device_address & 0x0FFFFFFF, word, 4);
    return 0;
}

}
