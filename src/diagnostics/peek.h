// Reads the game's memory from a thread of the PC, while the game goes on: what is read may be outdated at once.
#pragma once

#include "guest/memory.h"

namespace dravik {

template <class T> [[gnu::no_sanitize("thread"), gnu::noinline]] T peek(const T& place)
{
    return *static_cast<const volatile T*>(&place);
}

template <class T> T peek(const guest::Small<T>& place) { return peek(static_cast<const T&>(place)); }
template <class T> T peek_at(u32 address) { return peek(*guest::Ptr<T>(address)); }

}
