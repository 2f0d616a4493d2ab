// Keeps the mix in high quality until the game plays the buffers that it belongs to. For any thread.
#pragma once

#include "audio/samples.h"

#include <mutex>
#include <vector>

namespace dravik {

class HiresOutput {
public:
    static constexpr std::size_t floats_per_word = 4;  // two stereo frames for each of the game's
    using Words = std::array<u32, frame_samples>;
    using Floats = std::array<f32, floats_per_word * frame_samples>;

    struct Statistics {
        u64 played = 0, without_match = 0;  // frames of the game
    };

    // The words are what the game's own mix left in the buffer.
    void capture(guest::Ptr<u32> buffer, const Words& words, const Floats& floats);
    void forget();

    // The frames lie in the game's memory. Those that are not what the mixer left there are doubled as they are.
    void process(std::span<const u32> frames, std::vector<f32>& samples);

    Statistics statistics() const;

private:
    struct Slot {
        guest::Ptr<u32> buffer;  // missing while the slot is empty
        Words words;
        Floats floats;

        std::size_t index_of(guest::Ptr<const u32> frame) const { return (frame.address - buffer.address) / sizeof(u32); }
        bool holds(guest::Ptr<const u32> frame) const { return index_of(frame) < words.size(); }
    };

    mutable std::mutex mutex;
    std::vector<Slot> slots{32};
    std::size_t oldest = 0;
    f32 finer_share = 0;  // of what is heard; it grows slowly, since the finer mix begins in silence
    Statistics counts;
};

}
