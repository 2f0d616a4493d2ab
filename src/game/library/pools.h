// Records of one size, each of which is free or in use. They begin with the link to the next one.
#pragma once

#include "guest/routine.h"

namespace game {

struct Pool {
    Small<u8> doubly_linked;  // then the second word leads to the one before
    GAP(0x01, 0x04)
    s32 count, element_size;
    Ptr<void> storage;
    Ptr<void> active, free;  // the newest comes first
};
static_assert(sizeof(Pool) == 24);

extern Routine<void(Pool& pool, Ptr<void> storage, s32 element_size, s32 count, u8 doubly_linked)> pool_setup;
extern Routine<void(Pool& pool)> pool_init;              // frees all
extern Routine<Ptr<void>(Pool& pool)> pool_alloc_entry;  // null when none is free
extern Routine<void(Pool& pool, Ptr<void> element)> pool_release_entry;

}
