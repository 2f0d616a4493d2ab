// A binary search tree whose entries its user brings. Equal ones keep the order in which they came.
#pragma once

#include "guest/routine.h"

namespace game {

struct TreeEntry {
    Ptr<TreeEntry> left, right;
    Ptr<void> value;
};

struct Tree {
    Ptr<s32(const TreeEntry& one, const TreeEntry& other)> compare;
    s32 count;
    Ptr<TreeEntry> root;
};

using TreeVisit = void(const TreeEntry& entry, s32 index);

extern Routine<void(Tree& tree)> tree_clear;
extern Routine<void(Tree& tree, Ptr<TreeEntry> entry)> tree_insert;
extern Routine<void(const Tree& tree, Ptr<TreeVisit> visit)> tree_for_each;  // the lowest first

}
