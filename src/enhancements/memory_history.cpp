/*
 * Keeps a full copy of the newest record and, in a ring, the words needed to go back from it step
 * by step. Recording compares the game's memory with the shadow, saves the old words and updates
 * the shadow. Dropping the newest record undoes one step in the shadow alone; the game's memory
 * changes only on restore.
 */
#include "enhancements/memory_history.h"

#include <algorithm>
#include <cstring>

namespace dravik {

constexpr u32 word_size = sizeof(u32);
constexpr u32 block_words = 128;  // most blocks never change, which memcmp tells faster than a loop

MemoryHistory::MemoryHistory(std::span<const game::MemoryRange> ranges, std::size_t most_bytes)
{
    for (const game::MemoryRange range : ranges) {
        // Ranges are widened to whole words: 0x1002 to 0x1009 becomes three words from 0x1000.
        const u32 address = range.start - range.start % word_size;
        const Area area{address, u32(shadow.size()), (range.end - address + word_size - 1) / word_size};
        areas.push_back(area);
        shadow.insert(shadow.end(), area.words(), area.words() + area.count);
    }
    shadow.shrink_to_fit();
    restored_bits.assign(shadow.size(), ~0u);
    // The shadow and its bits come out of the same budget, so most_bytes must be larger than both.
    ring_size = most_bytes / word_size - shadow.size() - restored_bits.size();
    ring = std::make_unique_for_overwrite<u32[]>(ring_size);
}

void MemoryHistory::note_changes(const u32* words, u32 first, u32 count)
{
    u32* const old = &shadow[first];
    for (u32 i = 0; i < count; ++i) {
        if (words[i] == old[i]) continue;
        const u32 start = i;
        while (i < count && words[i] != old[i]) ++i;
        // If words 101 and 102 of the shadow change from 7, 7 to 8, 6, the step gets 101, 2, 7, 7.
        new_step.push_back(first + start);
        new_step.push_back(i - start);
        for (u32 changed = start; changed < i; ++changed) new_step.push_back(std::exchange(old[changed], words[changed]));
    }
}

void MemoryHistory::record()
{
    new_step.clear();
    for (const Area& area : areas)
        for (u32 i = 0; i < area.count; i += block_words) {
            const u32 count = std::min(block_words, area.count - i);
            if (std::memcmp(area.words() + i, &shadow[area.first + i], count * word_size) != 0)
                note_changes(area.words() + i, area.first + i, count);
        }

    while (!step_starts.empty() && words_in_steps() + new_step.size() > ring_size) drop_oldest();
    // A step larger than the whole ring has by now pushed out all others. The shadow is already up
    // to date and remains as the only record.
    if (new_step.size() > ring_size) return;
    step_starts.push_back(end);
    // With a ring of 10 words and end at 18, a step of 5 puts two words at 8 and three at 0.
    const std::size_t place = end % ring_size, before_turn = std::min(new_step.size(), ring_size - place);
    std::copy_n(new_step.data(), before_turn, &ring[place]);
    std::copy_n(new_step.data() + before_turn, new_step.size() - before_turn, &ring[0]);
    end += new_step.size();
}

void MemoryHistory::drop_newest()
{
    std::size_t place = step_starts.back();
    const auto next = [&] { return ring[place++ % ring_size]; };
    while (place != end) {
        const u32 first = next(), count = next();
        std::generate_n(&shadow[first], count, next);
    }
    // Gives the step's place in the ring to the next one.
    end = step_starts.back();
    step_starts.pop_back();
}

void MemoryHistory::drop_oldest() { step_starts.pop_front(); }

std::size_t MemoryHistory::bytes() const { return word_size * (shadow.size() + restored_bits.size() + words_in_steps()); }

void MemoryHistory::spare(game::MemoryRange range)
{
    // The first byte of a word is its highest, so an address that is 1 past a word clears
    // 0x00FF0000. Cleared bits stay so for the life of the history.
    constexpr u32 first_byte = 0xFF000000;
    for (const Area& area : areas) {
        const u32 limit = std::min(range.end, area.address + word_size * area.count);
        for (u32 address = std::max(range.start, area.address); address < limit; ++address)
            restored_bits[area.first + (address - area.address) / word_size] &= ~(first_byte >> 8 * (address % word_size));
    }
}

// The renderer may be reading, so what is right already is not written.
void MemoryHistory::restore() const
{
    for (const Area& area : areas) {
        u32* const words = area.words();
        for (u32 i = 0; i < area.count; ++i)
            if (const u32 wrong = (words[i] ^ shadow[area.first + i]) & restored_bits[area.first + i]) words[i] ^= wrong;
    }
}

}
