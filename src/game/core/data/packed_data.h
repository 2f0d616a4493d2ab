// Data that the cartridge holds packed, by their place there. Damaged ones end the program.
#pragma once

#include "os/messages.h"

namespace game {

inline constexpr Global<MessageQueue> cartridge_reads{0x80035428};  // tells when a piece of what is unpacked is there

// These wait until no other thread unpacks. They return the number of bytes.
extern Routine<u32(u32 cartridge_address, Ptr<void> destination)> rom_load_lzss, rom_load_inflate;

// The same without waiting, for the game's start.
extern Routine<u32(u32 cartridge_address, Ptr<void> destination)> load_compressed_rom_block;

// Packed data in memory, which may come from another player. Returns 0 when they are damaged or don't fit where they go.
extern Routine<u32(Ptr<u8> packed, u32 size, Ptr<void> destination)> inflate_memory;

// Packs as tightly as the level says, from 0 to 9. Returns the number of bytes, which ends with the room.
extern Routine<u32(Ptr<u8> plain, u32 size, Ptr<u8> packed, u32 room, s32 level, s32 window_bits, s32 memory_level)>
    deflate_memory;

struct PackingLevel {
    Small<u16> good_length, lazy_length, nice_length, chain_length;  // of matches, and of the search for them
};
inline constexpr Global<PackingLevel[10]> packing_levels{0x8011E838};

}
