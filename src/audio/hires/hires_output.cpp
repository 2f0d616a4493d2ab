/*
 * Hands the finer mix from the mixer to whoever plays the game's buffers. The mixer stores words
 * and floats under a buffer's address; when frames are played, each is doubled from the game's own
 * samples and then moved towards the stored floats, if its word is still the one that was stored.
 * One mutex guards the slots, the counts and the share of the finer mix.
 */
#include "audio/hires/hires_output.h"

#include <cmath>

namespace dravik {

void HiresOutput::capture(guest::Ptr<u32> buffer, const Words& words, const Floats& floats)
{
    const std::lock_guard lock(mutex);
    const auto known = std::ranges::find(slots, buffer, &Slot::buffer);
    // A buffer that is already known keeps its slot, so its old mix can't be found any more. A new
    // one takes the slots in turn.
    Slot& slot = known != slots.end() ? *known : slots[std::exchange(oldest, (oldest + 1) % slots.size())];
    slot = {buffer, words, floats};
}

void HiresOutput::forget()
{
    const std::lock_guard lock(mutex);
    for (Slot& slot : slots) slot.buffer = nullptr;
}

static void append_doubled(u32 word, u32 next, std::vector<f32>& samples)
{
    const f32 left = left_sample(word), right = right_sample(word);
    samples.insert(samples.end(), {left, right, (left + left_sample(next)) / 2, (right + right_sample(next)) / 2});
}

void HiresOutput::process(std::span<const u32> frames, std::vector<f32>& samples)
{
    const std::lock_guard lock(mutex);
    auto slot = slots.end();
    for (std::size_t i = 0; i < frames.size(); ++i) {
        const guest::Ptr<const u32> place = guest::address_of(frames[i]);
        // Frames that follow each other mostly share a slot, so the search runs when the last one
        // no longer fits.
        if (slot == slots.end() || !slot->holds(place))
            slot = std::ranges::find_if(slots, [&](const Slot& other) { return other.holds(place); });

        append_doubled(frames[i], frames[std::min(i + 1, frames.size() - 1)], samples);
        const bool has_match = slot != slots.end() && slot->words[slot->index_of(place)] == frames[i];
        ++(has_match ? counts.played : counts.without_match);
        // It takes a sound frame's worth of matches in a row to get from 0 to 1, and one frame
        // without a match sends it back to 0.
        finer_share = has_match ? std::min(finer_share + 1.0f / frame_samples, 1.0f) : 0;
        const auto heard = std::span(samples).last<floats_per_word>();
        for (std::size_t k = 0; has_match && k < heard.size(); ++k)
            heard[k] = std::lerp(heard[k], slot->floats[floats_per_word * slot->index_of(place) + k], finer_share);
    }
}

HiresOutput::Statistics HiresOutput::statistics() const
{
    const std::lock_guard lock(mutex);
    return counts;
}

}
