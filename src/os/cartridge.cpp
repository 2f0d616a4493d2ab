#include "os/cartridge.h"

#include "base/errors.h"
#include "base/log.h"
#include "guest/table.h"
#include "os/save_memory.h"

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

constexpr u32 save_memory_start = 0x08000000, cartridge_start = 0x10000000;

void do_dma(Ptr<MessageQueue> queue, Ptr<void> memory, u32 physical_address, u32 size, s32 direction)
{
    const bool is_read = direction == dma_read;
    if (physical_address >= cartridge_start) {
        if (!is_read) base::fail("ROM DMA write unimplemented");
        copy_from_cartridge(physical_address - cartridge_start, memory, size);
    } else if (physical_address >= save_memory_start) {
        if (!sram_allowed()) base::fail("Attempted to use SRAM saving with other save type");
        (is_read ? save_read_bytes : save_write_bytes)(memory.as<u8>(), physical_address - save_memory_start, size);
    } else {
        return base::log("[WARN] PI DMA %s unknown region, phys address 0x%08X", is_read ? "read from" : "write to",
                         physical_address);
    }
    enqueue_external_message({.queue = queue});
}

GAME_ROUTINE(0x80008630, s32, osPiStartDma)
(Ptr<void>, s32, s32 direction, u32 device_address, Ptr<void> memory, u32 size, Ptr<MessageQueue> queue)
{
    do_dma(queue, memory, (device_address & 0x0FFFFFFF) | cartridge_start, size, direction);
    return 0;
}

GAME_ROUTINE(0x800081D0, s32, osPiReadIo)(u32 device_address, Ptr<u32> word)
{
    if (device_address & cartridge_start) copy_from_cartridge(device_address & 0x0FFFFFFF, word, 4);
    return 0;
}

}
