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

extern Routine<void(List& list, u8 indirect, u8 doubly_linked)> list_head_init;
extern Routine<void(List& list)> list_head_clear;                                // it stays of its kind
extern Routine<void(List& list, Ptr<void> node, Ptr<void> before)> list_insert;  // at the end when there is none before
extern Routine<void(List& list, Ptr<void> node)> list_remove;

// The nodes of an indirect list whose records begin with `next`. The one at hand may leave the list meanwhile.
template <class Record> class Nodes {
    Ptr<Ptr<Record>> node, following;

    void go_to(Ptr<Ptr<Record>> next) { node = next, following = next ? (*next)->next : nullptr; }

public:
    explicit Nodes(const List& list) { go_to(list.first.as<Ptr<Record>>()); }

    Nodes begin() const { return *this; }
    std::nullptr_t end() const { return nullptr; }
    bool operator!=(std::nullptr_t) const { return bool(node); }
    void operator++() { go_to(following); }
    Ptr<Ptr<Record>> operator*() const { return node; }

    // The first whose record meets the condition; null when none does.
    Ptr<Ptr<Record>> find(const auto& condition) const
    {
        for (const auto node : *this)
            if (condition(**node)) return node;
        return nullptr;
    }

    bool contains(Ptr<Ptr<Record>> wanted) const
    {
        for (const auto node : *this)
            if (node == wanted) return true;
        return false;
    }
};

}
