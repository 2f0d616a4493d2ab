/*
 * Changes single bytes of a profile's block and keeps the checksum of their section in step.
 * store_byte hands each real change to seal, which renews the sum and marks the section for
 * writing.
 */
#include "game/saves/profile_block.h"

#include "game/saves/paks.h"

namespace game {

GAME_ROUTINE(0x800B466C, u32, save_checksum)(Ptr<u8> first, u32 size)
{
    u32 sum = 0;
    for (u32 i = 0; i < size; ++i) {
        const u32 byte = first[i];
        switch (byte & 7) {
        case 0: sum -= byte; break;
        case 1: sum |= byte; break;
        case 2: sum &= byte; break;
        case 3: sum ^= byte; break;
        case 4: sum *= byte; break;
        // Can't divide by zero: a byte that gets here has 5 in its low bits, so it is at least 5.
        case 5: sum /= byte; break;
        default: sum += byte;
        }
    }
    return sum;
}

void seal(ProfileReference profile, const ProfileSection& section)
{
    const Ptr<u8> start = block_of(profile) + section.checksum;
    *start.as<u32>() = save_checksum(start + 4, section.size);
    // Without a note the sum is still renewed, but there is nothing to mark.
    if (const Ptr<void> note = (*profile)->note) mark_save_dirty(note, start, 4 + section.size);
}

void store_byte(ProfileReference profile, const ProfileSection& section, u32 place, s32 value)
{
    const Ptr<u8> block = block_of(profile);
    if (!block || block[section.data() + place] == u8(value)) return;
    block[section.data() + place] = value;
    seal(profile, section);
}

}
