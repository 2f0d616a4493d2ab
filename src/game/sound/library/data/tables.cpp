/*
 * Turns keys, rates, levels and phases into the numbers the synthesizer works with, mostly by
 * tables. Notes and sample rates both end in to_pitch. Volumes, pans and sends go through curves,
 * with values between two entries interpolated, before they become the four gains of a voice.
 */
#include "game/sound/library/data/tables.h"

namespace game::synth {

constexpr u32 unknown_tuning = 0xFFFFFFFF;
constexpr Tuning usual_tuning{64 << 24 | 22050};

// A rate equal to the output rate gives pitch_one, and twice that rate gives double. No result is
// below -1.
static s32 to_pitch(f32 rate) { return std::max(truncate(rate * orvane::pitch_one / f32(synth_output_rate)), -1); }

GAME_ROUTINE(0x80014D30, s32, sample_rate_to_pitch)(u32 rate) { return to_pitch(f32(rate)); }

// As the game does: a key that was bent below 0 counts from 255 down, and is found behind the end of the upper table.
static f32 transposition(s32 semitones)
{
    const s32 count = s32(semitones_up.size());
    if (semitones == 0) return 1;
    if (semitones < 0) return semitones_down[std::min(-semitones, count - 1)];
    // Past the end of the upper table the count goes on in the lower one: two beyond its size
    // gives semitones_down[2].
    return semitones < count ? semitones_up[semitones] : semitones_down[semitones - count];
}

GAME_ROUTINE(0x8001E50C, s32, note_to_pitch)(u8 key, Tuning tuning)
{
    // The usual tuning has key 64 in the high 8 bits and a rate of 22050 in the low 24.
    if (tuning.key_and_rate == unknown_tuning) tuning = usual_tuning;
    // Key 76 with a sample tuned to 64 is 12 semitones up.
    return to_pitch(transposition(key - s32(tuning.key())) * f32(tuning.rate()));
}

GAME_ROUTINE(0x8001E440, u16, scale_by_semitone_step)(u16 pitch) { return u16(truncate(f32(pitch) * semitone_factor)); }

static f32 interpolate(Ptr<f32> table, s32 place, s32 fraction_bits)
{
    // With 16 fraction bits, 0x28000 is index 2 and fraction 0.5, half of entry 2 and half of
    // entry 3. The table needs one entry behind the highest index.
    const s32 index = place >> fraction_bits;
    const f32 fraction = f32(place - (index << fraction_bits)) / f32(1 << fraction_bits);
    return table[index] * (1 - fraction) + table[index + 1] * fraction;
}

static f32 loudness(Level level) { return interpolate(volume_curve, s32(std::min<u32>(level, full_level)), 16); }

// How much of a sound goes to the side where places end.
static f32 share(Level place) { return interpolate(pan_curve, place >= surround_level ? full_level : std::max(place, 0), 22); }

GAME_ROUTINE(0x8001E0E0, void, compute_voice_gains)
(Ptr<s16> right, Ptr<s16> left, Level volume, Level pan, Level span, Ptr<s16> rear, Level send, Ptr<s16> effects)
{
    const GainFactors& factors = gain_factors;
    const auto gain = [&](f32 part) { return truncate(part * factors.master); };
    // Span moves the sound from front to rear: the front takes the share of what span leaves. The
    // send for effects doesn't depend on the volume.
    const f32 loud = loudness(volume), front = loud * share(surround_level - span);
    // Surround has no side, so fixed factors stand in for the pan.
    const bool is_surround = pan == surround_level;
    *left = gain(front * (is_surround ? factors.surround_left : share(surround_level - pan)));
    *right = gain(front * (is_surround ? factors.surround_right : share(pan)));
    *rear = gain(loud * share(span) * factors.rear);
    *effects = gain(factors.effects * loudness(send));
}

GAME_ROUTINE(0x8001E7BC, s16, sine_lookup)(u32 phase)
{
    constexpr u32 steps = quarter_sine.size();
    const u32 quarter = phase / steps % 4, step = phase % steps;
    // Odd quarters read the table backwards, and the last two are negated. The first step of
    // quarter 1 thus repeats the last of quarter 0.
    const s16 value = quarter_sine[quarter % 2 ? steps - 1 - step : step];
    return s16(quarter < 2 ? value : -value);
}

u16 sound_random()
{
    constexpr u32 factor = 0xA8351D63;
    // As the factor is odd, a state other than 0 never becomes 0; a state of 0 would stay there.
    sound_random_state = sound_random_state * factor;
    // Gives bits 6 to 21 of the state.
    return u16(sound_random_state >> 6);
}

GAME_ROUTINE(0x8001E930, void, ms_to_macro_time)(u32& time) { time = u32(from_milliseconds(s32(time))); }

// A value of -3 is raised to -1 and comes back as 4294967295.
GAME_ROUTINE(0x8001E688, f64, trunc_double_unsigned)(f64 value) { return u32(std::max(truncate(value), -1)); }

}
