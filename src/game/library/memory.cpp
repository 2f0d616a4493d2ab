#include "game/library/memory.h"

namespace game {

// Whole pictures and files pass through here, so it takes words where it can.
static void copy_upwards(Ptr<u8> to, Ptr<u8> from, u32 size)
{
    while (size > 0) {
        const bool words = size >= 4 && (to.address | from.address) % 4 == 0;
        const u32 step = words ? 4 : 1;
        if (words) *to.as<u32>() = *from.as<u32>();
        else *to = *from;
        to = to + step, from = from + step, size -= step;
    }
}

GAME_ROUTINE(0x80002790, Ptr<void>, game_memset)(Ptr<void> start, u8 value, u32 size)
{
    const u32 word = value * 0x01010101u;
    for (auto place = start.as<u8>(); size > 0;) {
        const bool words = size >= 4 && place.address % 4 == 0;
        const u32 step = words ? 4 : 1;
        if (words) *place.as<u32>() = word;
        else *place = value;
        place = place + step, size -= step;
    }
    return start;
}

GAME_ROUTINE(0x80008590, void, game_bzero)(Ptr<void> start, s32 size)
{
    if (size > 0) game_memset(start, 0, size);
}

GAME_ROUTINE(0x80007C68, Ptr<void>, game_memcpy)(Ptr<void> to, Ptr<void> from, u32 size)
{
    copy_upwards(to.as<u8>(), from.as<u8>(), size);
    return to;
}

GAME_ROUTINE(0x8000D2B0, Ptr<void>, game_bcopy)(Ptr<void> from, Ptr<void> to, u32 size) { return game_memmove(to, from, size); }

GAME_ROUTINE(0x8000F8D0, s32, game_bcmp)(Ptr<void> one, Ptr<void> other, s32 size)
{
    for (s32 i = 0; i < size; ++i)
        if (one.as<u8>()[i] != other.as<u8>()[i]) return 1;
    return 0;
}

GAME_ROUTINE(0x800A1910, s32, game_memcmp)(Ptr<void> one, Ptr<void> other, u32 size)
{
    for (u32 i = 0; i < size; ++i)
        if (const s32 difference = one.as<u8>()[i] - other.as<u8>()[i]) return difference;
    return 0;
}

GAME_ROUTINE(0x80002730, Ptr<u8>, game_memchr)(Ptr<u8> start, s32 value, u32 size)
{
    for (u32 i = 0; i < size; ++i)
        if (start[i] == value) return start + i;
    return nullptr;
}

GAME_ROUTINE(0x80007C40, s32, game_strlen)(Ptr<u8> string)
{
    s32 length = 0;
    while (string[length]) ++length;
    return length;
}

GAME_ROUTINE(0x80007C00, Ptr<u8>, game_strchr)(Ptr<u8> string, u8 character)
{
    for (; *string != character; ++string)
        if (!*string) return nullptr;
    return string;
}

GAME_ROUTINE(0x8008AD04, s32, game_strcmp)(Ptr<u8> one, Ptr<u8> other)
{
    while (*one && *one == *other) ++one, ++other;
    return *one - *other;
}

GAME_ROUTINE(0x800950AC, s32, game_strncmp)(Ptr<u8> one, Ptr<u8> other, u32 limit)
{
    if (limit == 0) return 0;
    while (--limit && *one && *one == *other) ++one, ++other;
    return *one - *other;
}

GAME_ROUTINE(0x80095120, s32, compare_names_15)(Ptr<u8> key, Ptr<u8> entry)
{
    return key && entry ? game_strncmp(key, entry, 15) : -1;
}

GAME_ROUTINE(0x8009508C, s32, compare_names)(Ptr<u8> key, Ptr<u8> entry) { return game_strcmp(key, entry); }

}
