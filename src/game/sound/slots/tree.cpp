/*
 * Sorts entries by going down from the root to an empty link, left for a negative comparison and
 * right otherwise, and visits them in order with a running index. Nothing is balanced, so input
 * that is already sorted makes a chain.
 */
#include "game/sound/slots/tree.h"

namespace game {

extern Routine<void(Tree& tree, Ptr<Ptr<TreeEntry>> link, Ptr<TreeEntry> entry)> tree_insert_at;
extern Routine<void(const Tree& tree, Ptr<TreeEntry> entry, s32& index, Ptr<TreeVisit> visit)> tree_walk;
extern Routine<void(Tree& tree)> clear_two_words;

GAME_ROUTINE(0x80098860, void, tree_clear)(Tree& tree)
{
    tree.count = 0;
    tree.root = nullptr;
}

GAME_ROUTINE(0x800C8774, void, clear_two_words)(Tree& tree) { tree_clear(tree); }

// Works on the link rather than the entry, so an empty tree needs no case of its own.
GAME_ROUTINE(0x80098620, void, tree_insert_at)(Tree& tree, Ptr<Ptr<TreeEntry>> link, Ptr<TreeEntry> entry)
{
    while (const Ptr<TreeEntry> other = *link) link = address_of(tree.compare(*entry, *other) < 0 ? other->left : other->right);
    *link = entry;
    entry->left = entry->right = nullptr;
    tree.count += 1;
}

GAME_ROUTINE(0x800986B0, void, tree_insert)(Tree& tree, Ptr<TreeEntry> entry)
{
    tree_insert_at(tree, address_of(tree.root), entry);
}

GAME_ROUTINE(0x80098574, void, tree_walk)(const Tree& tree, Ptr<TreeEntry> entry, s32& index, Ptr<TreeVisit> visit)
{
    // Scores 5, 3, 5 come out as 3, the first 5, the second 5. The right link is read after the
    // visit, which must leave it alone.
    for (; entry; entry = entry->right) {
        tree_walk(tree, entry->left, index, visit);
        visit(*entry, index++);
    }
}

GAME_ROUTINE(0x800985F4, void, tree_for_each)(const Tree& tree, Ptr<TreeVisit> visit)
{
    s32 index = 0;
    tree_walk(tree, tree.root, index, visit);
}

}
