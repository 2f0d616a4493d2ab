/*
 * Makes the instruments of the songs by calculation and puts them into a sound bank. cycle() sums
 * harmonics into one period, from which plucked() and strings() build longer waves, and tuned()
 * turns these into looping samples with a key and a rate. The drums are short sounds without a
 * pitch to tune. add_band_to() adds the samples, envelopes and macros to the bank, and returns
 * which macro each channel plays and how loud it is in each song.
 */
#include "cartridge/sound/band.h"

#include "cartridge/sound/waves.h"

namespace cartridge::sound {

// Harmonics up to a quarter of the rate, so that none folds back when the sample is played an octave higher.
static Wave cycle(u32 period, auto strength_of)
{
    Wave wave(period);
    for (u32 harmonic = 1; harmonic < period / 4; ++harmonic)
        for (u32 i = 0; i < period; ++i) wave[i] += strength_of(f64(harmonic)) * sine(f64(harmonic * i) / period);
    return wave;
}

// Its rate is made to fit, since a loop must hold whole cycles.
static Sample tuned(const Wave& wave, u32 period, s32 highest_key, u32 loop_length)
{
    // The sample's own key lies an octave below the highest one, where it is played at twice its
    // rate. The rate is such that one period sounds at the key's frequency: 220 Hz with a period
    // of 100 needs 22000. The loop is the end of the wave.
    const u8 key = u8(highest_key - 12);
    return {as_loop(wave), u32(std::lround(frequency_of(key) * period)), key, u32(wave.size()) - loop_length, loop_length};
}

// Begins bright and turns into a softer sound, which is its loop.
static Sample plucked(s32 highest_key, u32 period, f64 seconds, auto bright, auto soft)
{
    const Wave first = cycle(period, bright), last = cycle(period, soft);
    // Both lengths are cut down to whole periods, so that the loop begins and ends at the same
    // point of a cycle. A period of 200 gives a loop of 600, three cycles.
    const u32 changing = u32(seconds * wave_rate) / period * period, loop_length = 600 / period * period;
    Wave wave(changing + loop_length);
    // The share of the bright sound falls with the third power, to an eighth halfway. From the
    // start of the loop it is 0, so nothing jumps when the loop repeats.
    for (u32 i = 0; i < wave.size(); ++i)
        wave[i] = std::lerp(last[i % period], first[i % period], std::pow(1 - std::min(f64(i) / changing, 1.0), 3));
    return tuned(wave, period, highest_key, loop_length);
}

static Sample bass()
{
    return plucked(highest_bass, 200, 0.25, [](f64 n) { return decay(n, 12) / n; }, [](f64 n) { return decay(n, 4) / n; });
}

static Sample lead()
{
    // Even harmonics have about a third of the strength that odd ones would have in their place.
    const auto hollow = [](f64 n) { return (std::fmod(n, 2) == 1 ? 1 : 0.35) / n; };
    return plucked(highest_tune, 50, 0.3, hollow, [&](f64 n) { return hollow(n) * decay(n, 5); });
}

// Three players, of whom one gains a cycle with each loop and one loses it.
static Sample strings()
{
    constexpr u32 period = 100, cycles = 300, fine = 8 * period;
    // The table is eight times finer than the period at which it is played, so cycle() alone would
    // let in harmonics up to 199. The condition stops at 24, which is what a period of 100 allows.
    const Wave shape = cycle(fine, [](f64 n) { return n < period / 4 ? decay(n, 7) / n : 0; });
    const auto player = [&](u32 count, f64 ahead) {
        Wave wave(period * cycles);
        for (u32 i = 0; i < wave.size(); ++i) {
            // A whole number of cycles fills the wave, so each player's end meets its start. The
            // last argument shifts the player by a part of a cycle.
            const f64 place = fine * (f64(i) * count / f64(wave.size()) + ahead);
            wave[i] = std::lerp(shape[u32(place) % fine], shape[u32(place + 1) % fine], place - std::floor(place));
        }
        return wave;
    };
    const Wave all = player(cycles, 0) + 0.5 * (player(cycles - 1, 0.13) + player(cycles + 1, 0.41));
    // The loop is the whole wave, since the players are in the same position to each other only
    // after all of it.
    return tuned(all, period, highest_chord, period * cycles);
}

static Wave kick() { return saturated(1.5 * thump(0.28, 170, 48)) + 0.08 * fading(low_pass(noise(0.03, 21), 3000), 0.004); }
static Wave snare() { return thump(0.16, 260, 180) + 0.45 * fading(band_pass(noise(0.24, 22), 2800, 0.6), 0.05); }
static Wave hi_hat() { return fading(band_pass(noise(0.08, 23), 7500, 1.5), 0.016); }

Orchestra add_band_to(Bank& bank, u16 song_count)
{
    constexpr f64 beside_engines = 0.55;  // so much softer are the songs of races
    const auto envelope = [&](u16 attack_ms, u16 decay_ms, f64 sustain, u16 release_ms) {
        return command::SetEnvelope{bank.add_envelope({attack_ms, decay_ms, u16(sustain * EnvelopeTable::full), release_ms})};
    };
    const auto drum = [&](const Wave& wave) {
        return ringing(bank.add_sample({.values = as_one_shot(wave), .key = drum_key}));
    };
    // Added once and shared by the tune, its echo and the arpeggio, which differ in envelope,
    // volume or side.
    const u16 voice = bank.add_sample(lead());
    const Macro tune =
        one_shot(voice, {envelope(9, 500, 0.7, 90), command::Vibrato{.cents = 9, .period = command::milliseconds(180)}});

    const struct {
        Channel channel;
        Macro macro;
        u8 volume, pan;
    } players[] = {
        {Bass, one_shot(bank.add_sample(bass()), {envelope(9, 400, 0.7, 40)}), 35, 64},
        {Chords, one_shot(bank.add_sample(strings()), {envelope(120, 0, 1, 160)}), 18, 41},
        {Arpeggio, one_shot(voice, {envelope(9, 140, 0.1, 40)}), 16, 118},
        {Tune, tune, 30, 94},
        {Echo, tune, 9, 20},
        {Kick, drum(kick()), 42, 64},
        {Snare, drum(snare()), 35, 64},
        {HiHat, drum(hi_hat()), 19, 100},
    };
    Orchestra orchestra;
    for (const auto& [channel, macro, volume, pan] : players) {
        orchestra.programs[channel] = {bank.add_macro(macro)};
        // Songs other than the menu's are softened, with fractions cut off: the bass goes from 35
        // to 19.
        for (u16 song = 0; song < song_count; ++song)
            orchestra.songs[song][channel] = {channel, u8(song == menu_music ? volume : volume * beside_engines), pan};
    }
    return orchestra;
}

}
