// What a scene draws, each part with a key that it will most likely have again in the next frame.
#pragma once

#include "renderer/record/workload.h"

#include <algorithm>
#include <span>

namespace Vantor {

struct KeyedIndex {
    u64 key;
    u32 index;  // in one of the workload's lists

    auto operator<=>(const KeyedIndex&) const = default;
};

struct IndexPair {
    u32 current, previous;
};

// From the first to the last that a scene draws with, of a workload's matrices or tiles.
struct IndexRange {
    u32 first = std::numeric_limits<u32>::max(), last = 0;

    void include(const IndexRange& other)
    {
        first = std::min(first, other.first);
        last = std::max(last, other.last);
    }
    u32 size() const { return first <= last ? last - first + 1 : 0; }
    bool overlaps(const IndexRange& other) const { return first <= other.last && other.first <= last; }
};

// Lets each element of two frames into one pair at most.
class Pairing {
    std::vector<bool> currents, previouses;

public:
    Pairing(std::size_t current, std::size_t previous) : currents(current), previouses(previous) {}

    bool hasCurrent(u32 index) const { return currents[index]; }
    bool hasPrevious(u32 index) const { return previouses[index]; }
    bool take(IndexPair pair)
    {
        if (currents[pair.current] || previouses[pair.previous]) return false;
        currents[pair.current] = previouses[pair.previous] = true;
        return true;
    }
};

struct DrawnParts {
    using List = std::vector<KeyedIndex>;

    List markedTransforms;  // by their id
    List transforms;        // the others that may move, by how they are drawn; one that is drawn in several ways has each key
    List tiles, lookAts;
    List looks;  // of the draw calls: only their keys count

    void add(const Workload& workload, const DrawCall& call);
    void finish();  // sorts the lists, and leaves each entry once
    bool shareAnythingWith(const DrawnParts& other) const;
};

// Gives the entries of both lists for each key that both have.
void forEachCommonKey(std::span<const KeyedIndex> current, std::span<const KeyedIndex> previous, const auto& action)
{
    while (!current.empty()) {
        const u64 key = current.front().key;
        const auto takeRun = [key](std::span<const KeyedIndex>& list) {
            const auto begin = std::ranges::find_if(list, [key](const KeyedIndex& entry) { return entry.key >= key; });
            const auto end = std::find_if(begin, list.end(), [key](const KeyedIndex& entry) { return entry.key > key; });
            list = {end, list.end()};
            return std::span(begin, end);
        };
        const auto now = takeRun(current), before = takeRun(previous);
        if (!before.empty()) action(now, before);
    }
}

// Of each key, the first with the first, the second with the second.
std::vector<IndexPair> pairInOrder(const DrawnParts::List& current, const DrawnParts::List& previous);

}
