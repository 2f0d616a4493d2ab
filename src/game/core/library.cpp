#include "game/core/library.h"

namespace game {

GAME_ROUTINE(0x80002790, Ptr<void>, game_memset)(Ptr<void> start, u8 value, u32 size)
{
    for (u32 i = 0; i < size; ++i) start.as<u8>()[i] = value;
    return start;
}

GAME_ROUTINE(0x8008AD04, s32, game_strcmp)(Ptr<u8> one, Ptr<u8> other)
{
    while (*one && *one == *other) ++one, ++other;
    return *one - *other;
}

}
