#include "game/library/lists.h"

namespace game {

namespace {

struct Links {
    Ptr<void> next, previous;
};

}

static Links& links_of(const List& list, Ptr<void> node) { return list.indirect ? **node.as<Ptr<Links>>() : *node.as<Links>(); }

// For lists that can't be walked back.
static Ptr<void> find_previous(const List& list, Ptr<void> node)
{
    Ptr<void> previous;
    for (Ptr<void> other = list.first; other && other != node; other = links_of(list, other).next) previous = other;
    return previous;
}

static Ptr<void> previous_of(const List& list, Ptr<void> node)
{
    return list.doubly_linked ? links_of(list, node).previous : find_previous(list, node);
}

static void set_next(List& list, Ptr<void> node, Ptr<void> next)
{
    if (node) links_of(list, node).next = next;
    else list.first = next;
}

static void set_previous(List& list, Ptr<void> node, Ptr<void> previous)
{
    if (!node) list.last = previous;
    else if (list.doubly_linked) links_of(list, node).previous = previous;
}

GAME_ROUTINE(0x800A44E8, void, list_head_init)(List& list, u8 indirect, u8 doubly_linked)
{
    list.indirect = indirect;
    list.doubly_linked = doubly_linked;
    list_head_clear(list);
}

GAME_ROUTINE(0x800A370C, void, list_head_clear)(List& list)
{
    list.count = 0;
    list.first = list.last = nullptr;
}

GAME_ROUTINE(0x80091FBC, void, list_insert)(List& list, Ptr<void> node, Ptr<void> before)
{
    if (!node) return;
    const Ptr<void> previous = before ? previous_of(list, before) : list.last;
    links_of(list, node).next = before;
    if (list.doubly_linked) links_of(list, node).previous = previous;
    set_next(list, previous, node);
    set_previous(list, before, node);
    list.count += 1;
}

GAME_ROUTINE(0x8009211C, void, list_remove)(List& list, Ptr<void> node)
{
    if (!node) return;
    const Ptr<void> next = links_of(list, node).next, previous = previous_of(list, node);
    set_next(list, previous, next);
    set_previous(list, next, previous);
    list.count -= 1;
}

}
