/*
 * Keeps the game's table of routines, and uses it to resolve addresses and to take heap blocks
 * that are given back together.
 */
#include "game/sound/library/service_table.h"

#include "game/library/memory.h"

namespace game {

GAME_ROUTINE(0x80020598, void, sound_set_hw_callbacks)(const SoundServices& services)
{
    *address_of(synth::services) = services;
}

}

namespace game::synth {

GAME_ROUTINE(0x80014CAC, u32, sound_resolve_address)(u32 address_or_offset)
{
    constexpr u32 cartridge_region = 0xB0;
    // 0xB0001000 stays as it is, while 0x1000 is an offset for the game to resolve.
    const bool is_address = is_in_memory(address_or_offset) || address_or_offset >> 24 == cartridge_region;
    return is_address ? address_or_offset : services->cartridge_address(address_or_offset);
}

Ptr<void> Blocks::take_bytes(u64 size, u32 alignment)
{
    // Too large a size is refused before it is cut to 32 bits.
    const Ptr<void> block = size < memory_size ? services->allocate(std::max(u32(size), 1u), alignment) : nullptr;
    // One failure is remembered, so callers can check once after several blocks.
    lacks |= !block;
    if (block) game_bzero(taken.emplace_back(block), u32(size));
    return block;
}

void Blocks::give_back()
{
    for (const Ptr<void> block : std::exchange(*this, {}).taken) services->free(block);
}

}
