// The rest of the C library. Their twins keep no state.

#include "game/library/memory.h"

namespace game {

static void copy_downwards(Ptr<u8> to, Ptr<u8> from, u32 size)
{
    while (size > 0) {
        const bool words = size >= 4 && ((to.address + size) | (from.address + size)) % 4 == 0;
        size -= words ? 4 : 1;
        if (words) *(to + size).as<u32>() = *(from + size).as<u32>();
        else to[size] = from[size];
    }
}

GAME_STAND_IN(0x800A47C0, Ptr<void>, game_memmove)(Ptr<void> to, Ptr<void> from, u32 size)
{
    const bool would_overwrite_source = to.address - from.address < size;
    if (would_overwrite_source) copy_downwards(to.as<u8>(), from.as<u8>(), size);
    else game_memcpy(to, from, size);
    return to;
}

GAME_STAND_IN(0x800A473C, Ptr<u8>, game_strcpy)(Ptr<u8> to, Ptr<u8> from)
{
    game_memcpy(to, from, game_strlen(from) + 1);
    return to;
}

GAME_STAND_IN(0x800A4770, Ptr<u8>, game_strcat)(Ptr<u8> to, Ptr<u8> from)
{
    game_strcpy(to + game_strlen(to), from);
    return to;
}

GAME_STAND_IN(0x800A464C, Ptr<u8>, game_strstr)(Ptr<u8> string, Ptr<u8> part)
{
    const s32 length = game_strlen(part);
    for (; game_strncmp(string, part, length) != 0; ++string)
        if (*string == 0) return nullptr;
    return string;
}

GAME_STAND_IN(0x80092C58, Ptr<void>, game_bsearch)(Ptr<void> key, Ptr<void> table, s32 count, s32 size, Ptr<Comparison> compare)
{
    for (s32 low = 0, high = count; low < high;) {
        const s32 middle = low + (high - low) / 2;
        const Ptr<u8> entry = table.as<u8>() + middle * size;
        const s32 order = compare(key.as<u8>(), entry);
        if (order == 0) return entry;
        if (order < 0) high = middle;
        else low = middle + 1;
    }
    return nullptr;
}

// Whether the entry's name stands behind a word too, as in the demonstration, only its twin knows.
GAME_STAND_IN(0x8008AD48, s32, compare_key_name)(Ptr<u8> key, Ptr<u8> entry) { return game_strcmp(key + 4, entry + 4); }

}
