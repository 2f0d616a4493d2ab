// What the sound library reads besides the sounds.

#include "game/sound/library/data/tables.h"
#include "cartridge/data.h"
#include "game/sound/library/places/emitters.h"
#include "game/sound/library/setup.h"

#include <cmath>
#include <numbers>

namespace cartridge {

using namespace game::synth;

// Computes each entry from its index. The cast to the entry's type drops fractions where that is
// an integer, so formulas for such tables round by themselves.
template <class T, u32 count> static void fill(const Global<T[count]>& table, auto value_at)
{
    const Ptr<T> place = room(table);
    for (u32 i = 0; i < count; ++i) place[i] = T(value_at(f64(i)));
}

static const Subject sound_library("sound library", [] {
    // Twelve semitones are an octave: entry 12 is 2 here and 0.5 in the table below.
    fill(semitones_up, [](f64 n) { return std::exp2(n / 12); });
    fill(semitones_down, [](f64 n) { return std::exp2(-n / 12); });
    fill(semitone_pitches, [](f64 n) { return std::round(orvane::pitch_one * std::exp2(n / 12)); });
    put(semitone_factor, std::exp2(1.0 / 12));

    // Entry 127 reaches 1, and entries after it, if the table has them, stay there.
    fill(volume_curve, [](f64 n) { return std::min(n / 127, 1.0); });
    put(pan_curve, 0, std::sqrt(0.5), 1);  // as loud in the middle as at the sides
    *room(gain_factors) = {.master = 32767, .rear = 0.7f, .surround_right = 0.7f, .surround_left = -0.7f, .effects = 1};

    // 1024 steps make a quarter turn. Each value is taken in the middle of its step, so entry 0 is
    // 3 rather than 0, and the table reads the same mirrored.
    fill(quarter_sine, [](f64 n) { return std::round(4096 * std::sin((n + 0.5) * std::numbers::pi / 2048)); });
    put(sound_random_state, 1);

    put(sample_blocks_per_voice, 4, 4, 4, 4, 4);
    put(list_reserves, 2, 2);
    put(codebook_reserves, 1, 1);
    *room(emitter_rules) = {.look_ahead = 0.1f, .clear_margin = 0.2f, .least_margin = 0.05f, .fade_step = 0.05f};
});

}
