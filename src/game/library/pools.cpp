#include "game/library/pools.h"

namespace game {

static Ptr<void>& next(Ptr<void> element) { return element.as<Ptr<void>>()[0]; }
static Ptr<void>& previous(Ptr<void> element) { return element.as<Ptr<void>>()[1]; }

GAME_ROUTINE(0x800B0550, void, pool_setup)(Pool& pool, Ptr<void> storage, s32 element_size, s32 count, u8 doubly_linked)
{
    pool.storage = storage;
    pool.count = count;
    pool.element_size = element_size;
    pool.doubly_linked = doubly_linked;
    pool_init(pool);
}

GAME_ROUTINE(0x800B04D0, void, pool_init)(Pool& pool)
{
    pool.active = pool.free = nullptr;
    for (s32 i = pool.count - 1; pool.storage && i >= 0; --i) {
        const Ptr<void> element = pool.storage.as<u8>() + i * pool.element_size;
        next(element) = std::exchange(pool.free, element);
    }
}

GAME_ROUTINE(0x8008E3C0, Ptr<void>, pool_alloc_entry)(Pool& pool)
{
    const Ptr<void> element = pool.free;
    if (!element) return nullptr;
    pool.free = std::exchange(next(element), pool.active);
    if (pool.doubly_linked) {
        previous(element) = nullptr;
        if (pool.active) previous(pool.active) = element;
    }
    return pool.active = element;
}

GAME_ROUTINE(0x800AFA84, void, pool_release_entry)(Pool& pool, Ptr<void> element)
{
    if (!element) return;
    if (pool.doubly_linked) {
        if (next(element)) previous(next(element)) = previous(element);
        (previous(element) ? next(previous(element)) : pool.active) = next(element);
    } else {
        Ptr<void>* link = &pool.active;
        while (*link && *link != element) link = &next(*link);
        if (*link) *link = next(element);
    }
    next(element) = std::exchange(pool.free, element);
}

}
