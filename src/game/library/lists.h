// Lists whose nodes lie anywhere in the game's memory.
#pragma once

#include "guest/routine.h"

namespace game {

struct List {
    Small<u8> indirect;  // a node's links stand not in the node, but where its first word leads
    Small<u8> doubly_linked;
    GAP(0x02, 0x04)
    u32 count;
    Ptr<void> first, last;
};
static_assert(sizeof(List) == 16);

inline void clear_list(List& list, bool indirect = false)
{
    list.indirect = indirect;
    list.doubly_linked = 1;
    list.count = 0;
    list.first = list.last = nullptr;
}

extern Routine<void(List& list, Ptr<void> node, Ptr<void> before)> list_insert;  // at the end when there is none before
extern Routine<void(List& list, Ptr<void> node)> list_remove;

}
