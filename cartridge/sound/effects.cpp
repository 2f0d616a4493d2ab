/*
 * Computes the waves of the sound effects from filtered pulses, noise and sines, and adds them to
 * the bank with macros that play them once or loop them. A set of shared parts is made first,
 * because the cars' knock is one of them. The effects of cars, laps and arms then enter the map,
 * and the remaining numbers below sound_count are filled from the parts. One macro can serve
 * several effects at different keys and volumes, which costs no further sample.
 */
#include "cartridge/sound/effects.h"

#include "cartridge/sound/waves.h"
#include "game/sound/numbers.h"
#include "game/vehicle/stand_in/car_sounds.h"

#include <random>

namespace cartridge::sound {

constexpr u8 as_it_is = 60;  // the key

// Eight cylinders, no two alike, and none twice the same. Their unevenness is the growl below the engine's note.
static Wave explosions()
{
    constexpr f64 strengths[] = {1, 0.62, 0.9, 0.7, 0.96, 0.5, 0.8, 0.72};
    // At 22050 samples a second, the rate that Sample has by default, a spacing of 175 gives 126
    // explosions a second. Twelve turns of the eight strengths make 96 of them, so the wave ends
    // with a whole turn and can be looped.
    constexpr u32 spacing = 175, count = 12 * std::size(strengths);
    // The generator starts from the same state on each call, so layers filtered out of separate
    // calls stay in step. It shifts a pulse by 0 to 3 samples and adds up to 0.14 to its strength.
    std::minstd_rand random;
    Wave wave(spacing * count);
    for (u32 i = 0; i < count; ++i)
        wave[i * spacing + random() % 4] = strengths[i % std::size(strengths)] + f64(random() % 100) / 700;
    return wave;
}

static Wave engine()
{
    const Wave pipes =
        band_pass(explosions(), 126, 1.2) + 0.7 * band_pass(explosions(), 330, 2.5) + 0.3 * band_pass(explosions(), 760, 3);
    return low_pass(saturated(0.7 * pipes), 2200);
}

// The air that the engine draws in when it works hard.
static Wave intake()
{
    const Wave breaths = low_pass(explosions(), 260);
    // The noise has to be as long as the breaths, since the two are multiplied value by value;
    // hence the length in samples divided by the rate.
    const Wave air = noise(f64(breaths.size()) / wave_rate, 1) * breaths;
    return low_pass(saturated(0.6 * band_pass(explosions(), 1050, 3) + 0.3 * band_pass(air, 1500, 1)), 3200);
}

// A note that wavers, over a little hiss.
static Wave squeal()
{
    constexpr f64 seconds = 1, frequency = 930;
    const Wave wavering = 1.1 * band_pass(noise(seconds, 2), 6, 1) + 0.1 * band_pass(noise(seconds, 3), 70, 1);
    // The counter takes one value of the wavering for each call, so render has to go through the
    // samples once and in order. The wavering shifts the phase, counted in turns, and the
    // overtones multiply the shifted phase, so they waver with the note.
    Wave note = render(seconds, [&, i = std::size_t(0)](f64 time) mutable {
        const f64 turns = frequency * time + 0.4 * wavering[i++];
        return sine(turns) + 0.35 * sine(2 * turns) + 0.12 * sine(3 * turns);
    });
    return note + 0.3 * band_pass(noise(seconds, 4), 1380, 25) + 0.15 * band_pass(noise(seconds, 5), 1800, 1);
}

static Wave gravel()
{
    const Wave stones = noise(1, 6) * low_pass(noise(1, 7), 60);
    return low_pass(saturated(0.5 * band_pass(noise(1, 8), 140, 1) + 0.3 * band_pass(stones, 900, 0.8)), 2500);
}

// The bands lie at five and ten times the 126 explosions a second, so they pick out overtones of
// the pulses.
static Wave whirr() { return saturated(band_pass(explosions(), 630, 12) + 0.5 * band_pass(explosions(), 1260, 12)); }

static Wave knock()
{
    const Wave metal = band_pass(noise(0.3, 9), 420, 9) + 0.7 * band_pass(noise(0.3, 10), 1130, 14);
    return saturated(1.5 * thump(0.3, 160, 60) + 0.6 * fading(metal, 0.05) +
                     0.4 * fading(low_pass(noise(0.1, 11), 3000), 0.015));
}

static Wave burst()
{
    return saturated(1.5 * thump(0.8, 110, 38) + fading(low_pass(noise(1.3, 12), 380), 0.3) +
                     0.6 * fading(low_pass(noise(0.6, 13), 2600), 0.1));
}

static Wave water() { return fading(band_pass(noise(0.9, 14), 1900, 0.7), 0.22) + fading(drop(0.3, 250, 700, 0.08), 0.07); }
static Wave shot() { return fading(drop(0.25, 1900, 220, 0.05), 0.07) + 0.3 * fading(low_pass(noise(0.1, 15), 4000), 0.015); }

static Wave gunshot()
{
    return saturated(1.3 * thump(0.2, 240, 70) + fading(low_pass(noise(0.25, 16), 1400), 0.04) +
                     0.5 * fading(noise(0.04, 17), 0.006));
}

// A motor that lights and leaves.
static Wave launch()
{
    const Wave hiss = fading(band_pass(noise(0.5, 18), 2400, 0.8), 0.12),
               roar = fading(band_pass(noise(1, 19), 520, 0.9), 0.26);
    return saturated(0.7 * thump(0.2, 180, 80) + 0.4 * hiss + after(0.03, 0.6 * roar));
}

static Wave shock()
{
    return saturated(fading(drop(1, 1400, 45, 0.12), 0.35) + 0.3 * fading(band_pass(noise(1, 20), 3000, 2), 0.2));
}

static Wave bell(f64 key, f64 seconds)
{
    const f64 frequency = frequency_of(key);
    const auto partial = [&](f64 multiple) {
        return render(seconds, [&](f64 time) { return sine(multiple * frequency * time); });
    };
    // Higher partials get shorter fading times, so the tone grows purer as it dies: for a bell of
    // 0.5 seconds they are 0.1, 0.056 and 0.036.
    return fading(partial(1), seconds / 5) + 0.35 * fading(partial(2), seconds / 9) + 0.1 * fading(partial(3), seconds / 14);
}

// Its notes are those of A minor, like the menus' song.
static Wave chime(std::initializer_list<s32> keys, f64 apart, f64 seconds)
{
    Wave wave;
    f64 time = 0;
    // The exchange gives the start of this note and moves time on to the next: three notes 0.09
    // apart begin at 0, 0.09 and 0.18. The bells last longer than the gaps, so the notes ring into
    // each other.
    for (const s32 key : keys) wave = wave + after(std::exchange(time, time + apart), bell(key, seconds));
    return wave;
}

static Wave beep(f64 key, f64 seconds)
{
    const f64 frequency = frequency_of(key);
    return render(seconds, [&](f64 time) { return sine(frequency * time) + 0.2 * sine(3 * frequency * time); });
}

static u16 add_loop(Bank& bank, const Wave& wave, u16 attack_ms = 30)
{
    // The loop starts at 0 and is as long as the wave, which lets add_sample follow it with its
    // own beginning instead of silence. The macro sets the envelope before it starts the sample,
    // so the attack shapes the sound from its first moment.
    const u16 sample = bank.add_sample({.values = as_loop(wave), .loop_length = u32(wave.size())});
    const u16 envelope = bank.add_envelope({.attack_ms = attack_ms, .release_ms = 60});
    return bank.add_macro(one_shot(sample, {command::SetEnvelope{envelope}}));
}

static u16 add_once(Bank& bank, const Wave& wave, const Macro& first_steps = {})
{
    return bank.add_macro(one_shot(bank.add_sample({.values = as_one_shot(wave)}), first_steps));
}

static Effects add_cars(Bank& bank, u16 blow)
{
    constexpr u16 slowly = 300;  // an engine starts at full volume, before it is known where the car is
    return {
        {game::engine_sound, {add_loop(bank, engine(), slowly), as_it_is, 44}},
        {game::intake_sound, {add_loop(bank, intake(), slowly), as_it_is, 28}},
        {game::tyre_sound, {add_loop(bank, squeal()), as_it_is, 28}},
        {game::ground_sound, {add_loop(bank, gravel()), as_it_is, 34}},
        {game::knock_sound, {blow, as_it_is, 54}},
    };
}

// A call for each lap, the bell of the last one, and a run up to the highest note at the finish.
static Effects add_laps(Bank& bank)
{
    return {
        {game::lap_sound, {add_once(bank, chime({76, 81, 88}, 0.09, 0.5)), as_it_is, 56}},
        {game::last_lap_sound, {add_once(bank, chime({88, 88, 88, 88, 88, 88}, 0.11, 0.6)), as_it_is, 44}},
        {game::finish_sound, {add_once(bank, chime({69, 76, 81, 84, 88, 93}, 0.1, 1.2)), as_it_is, 56}},
    };
}

static Effects add_arms(Bank& bank)
{
    const u16 report = add_once(bank, gunshot());
    // Whoever picks something up has driven past it before the chime is over. Behind him it would sound hollow.
    const u16 reward = add_once(bank, chime({83, 88}, 0.06, 0.35), {command::Connect<command::ToSpan>{.percent = 0}});
    // Cannon and gun share one report. At key 49, eleven semitones down, it plays at about 0.53 of
    // its speed, so the cannon sounds lower and lasts nearly twice as long; the gun's key 62 makes
    // it a little shorter.
    return {
        {pickup_sound, {reward, as_it_is, 64}},
        {shot_sound, {add_once(bank, shot()), as_it_is, 34}},
        {cannon_sound, {report, as_it_is - 11, 56}},
        {gun_sound, {report, as_it_is + 2, 34}},
        {throw_sound, {add_once(bank, thump(0.25, 420, 110)), as_it_is, 48}},
        {launch_sound, {add_once(bank, launch()), as_it_is, 48}},
        {wave_sound, {add_once(bank, shock()), as_it_is, 52}},
    };
}

namespace {

// What several of the game's own sounds are made of.
struct Parts {
    u16 blow, bang, splash, whirr;
    u16 click, rising, falling, tone, long_tone, fanfare, farewell;
};

}

static Parts add_parts(Bank& bank)
{
    return {
        .blow = add_once(bank, knock()),
        .bang = add_once(bank, burst()),
        .splash = add_once(bank, water()),
        .whirr = add_loop(bank, whirr()),
        .click = add_once(bank, bell(81, 0.09)),
        .rising = add_once(bank, chime({76, 81}, 0.06, 0.35)),
        .falling = add_once(bank, chime({76, 69}, 0.06, 0.3)),
        .tone = add_once(bank, beep(69, 0.22)),
        .long_tone = add_once(bank, beep(81, 0.6)),
        .fanfare = add_once(bank, chime({69, 76, 81, 88}, 0.07, 0.8)),
        .farewell = add_once(bank, chime({76, 72, 69, 64}, 0.14, 0.9)),
    };
}

// Without a default, so that the compiler misses a sound that the game starts and nobody has made.
static Effect effect_of(game::Sound sound, const Parts& parts)
{
    switch (sound) {
    case game::warning_sound: return {parts.tone, as_it_is + 8, 48};
    case game::hit_sound: return {parts.blow, as_it_is + 3, 54};
    case game::lead_sound: return {parts.fanfare, as_it_is, 54};
    case game::splash_sound: return {parts.splash, as_it_is, 70};
    case game::time_is_up_sound: return {parts.farewell, as_it_is, 60};

    case game::confirm_sound:
    case game::pause_sound: return {parts.rising, as_it_is, 60};
    case game::back_sound: return {parts.falling, as_it_is, 60};
    case game::deletion_sound: return {parts.falling, as_it_is - 12, 64};
    case game::refusal_sound: return {parts.tone, as_it_is - 17, 44};
    // The click is a bell at key 81, so the four directions sound as 84, 81, 76 and 79: C, A, E
    // and G, which all belong to A minor.
    case game::up_sound: return {parts.click, as_it_is + 3, 52};
    case game::down_sound: return {parts.click, as_it_is, 52};
    case game::left_sound: return {parts.click, as_it_is - 5, 52};
    case game::right_sound: return {parts.click, as_it_is - 2, 52};

    case game::large_burst_sound: return {parts.bang, as_it_is - 2, 64};
    case game::middle_burst_sound: return {parts.bang, as_it_is + 3, 52};
    case game::small_burst_sound: return {parts.bang, as_it_is + 9, 42};
    case game::wing_motor_sound: return {parts.whirr, as_it_is + 5, 20};
    case game::low_bounce_sound: return {parts.blow, as_it_is + 12, 50};
    case game::middle_bounce_sound: return {parts.blow, as_it_is + 14, 50};
    case game::high_bounce_sound: return {parts.blow, as_it_is + 17, 50};

    case game::countdown_three_sound:
    case game::countdown_two_sound:
    case game::countdown_one_sound: return {parts.tone, as_it_is, 46};
    case game::green_light_sound: return {parts.long_tone, as_it_is, 42};
    case game::game_start_sound: return {parts.fanfare, as_it_is, 70};
    }
    return {parts.click, as_it_is, 52};  // for a mod that starts another
}

Effects add_effects_to(Bank& bank)
{
    const Parts parts = add_parts(bank);
    Effects effects = add_cars(bank, parts.blow);
    effects.merge(add_laps(bank));
    effects.merge(add_arms(bank));
    // Neither merge nor try_emplace replaces an entry that is there, so the sounds of cars, laps
    // and arms stay as they are. Numbers that effect_of has no case for get the click, and none of
    // the 228 is left without an effect.
    for (u16 sound = 0; sound < sound_count; ++sound) effects.try_emplace(sound, effect_of(game::Sound(sound), parts));
    return effects;
}

}
