// Parts of the game's memory as they were at earlier times. A shadow holds the newest record; of those before it only what
// differs from the next one is kept.
#pragma once

#include "game/core/data/heap.h"

#include <deque>
#include <memory>
#include <vector>

namespace dravik {

class MemoryHistory {
public:
    MemoryHistory(std::span<const game::MemoryRange> ranges, std::size_t most_bytes);  // takes the first record

    void record();       // the oldest ones make room for it
    void drop_newest();  // both only while there is more than one
    void drop_oldest();
    std::size_t records() const { return step_starts.size() + 1; }
    std::size_t bytes() const;  // of the PC's memory that they need

    void spare(game::MemoryRange range);  // from now on no byte of it is written
    void restore() const;                 // makes the game's memory what the newest record says

private:
    struct Area {
        u32 address;
        u32 first, count;  // its words in the shadow

        u32* words() const { return &*guest::Ptr<u32>(address); }
    };

    void note_changes(const u32* words, u32 first, u32 count);
    std::size_t words_in_steps() const { return step_starts.empty() ? 0 : end - step_starts.front(); }

    std::vector<Area> areas;
    std::vector<u32> shadow;
    std::vector<u32> restored_bits;  // for each word of the shadow

    // A step leads from a record to the one before. It has runs: a place in the shadow, a length, and so many old words.
    // The steps go round one allocation, which is their limit. The PC gives it memory only as it fills.
    std::unique_ptr<u32[]> ring;
    std::size_t ring_size, end = 0;  // places count on beyond the ring's size
    std::deque<std::size_t> step_starts;
    std::vector<u32> new_step;
};

}
