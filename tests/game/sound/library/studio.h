// Tests that listen to the sound library.
#pragma once

#include "cartridge/sound/song.h"
#include "game/sound/library/songs/songs.h"
#include "game/sound/library/sounds.h"
#include "tests/game/game.h"
#include "tests/game/sound/library/rig.h"

#include <cmath>

using namespace game;
using namespace cartridge::sound;
using namespace command;

// A test whose body runs on a game thread. While it waits for the library, retraces go on by themselves.
#define SOUND_TEST(name)                        \
    static void name##_body();                  \
    TEST_F(Studio, name) { play(name##_body); } \
    static void name##_body()

class Studio : public Game {
protected:
    void play(void (*body)());
};

using Wave = std::vector<f64>;

struct Recording {
    Wave left, right;
};
Recording listen(f64 seconds);

// The output is that far behind a call, at most.
constexpr f64 latency = 0.1;
inline Recording listen_settled(f64 seconds = 0.1) { return listen(latency), listen(seconds); }

Wave part(const Wave& wave, f64 from, f64 to);  // in seconds
f64 loudness(const Wave& wave);                 // the amplitude of a sine of its power
f64 frequency(const Wave& wave);                // of its strongest tone
f64 strength(const Wave& wave, f64 frequency);
f64 impurity(const Wave& wave);             // the largest step by which it leaves a steady tone, as a share of it
std::vector<f64> onsets(const Wave& wave);  // when it begins to sound after silence

constexpr f64 tone_frequency = 441, tone_amplitude = 0.25;
inline f64 frequency_of(f64 key) { return tone_frequency * std::exp2((key - 60) / 12); }

// So many periods of 50 samples, of which the last ones are a loop.
Sample tone(u32 periods = 10, u32 looped = 10);

// Starts the library with this as effect 0 and as program 0.
void start_with(cartridge::sound::Bank bank, u16 object);
inline s32 start_effect(u16 effect = 0, u8 volume = 127, u8 pan = 64) { return sound_start_fx(effect, volume, pan); }
