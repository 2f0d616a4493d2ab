#include "tests/game/sound/library/studio.h"

#include "cartridge/image.h"

#include <complex>
#include <numbers>

namespace studio {

constexpr Section section = Section::Added;

static void (*test_body)();

extern Routine<void(u32)> test_thread, retrace_thread;

GAME_ROUTINE(0x80901420, void, test_thread)(u32)
{
    test_body();
    sound_stop_all();
    sound_exit();
    osDestroyThread(Ptr<OSThread>(free_memory + 0x100000));
    finish();
}

GAME_ROUTINE(0x80901424, void, retrace_thread)(u32)
{
    for (;;) rig::retrace();
}

}

// They lie in the boot code's data, and are made only once.
static void load_tables()
{
    const std::span words(&*Ptr<u32>(0x8002C000), 0x2000 / sizeof(u32));
    static const std::vector<u32> tables = (cartridge::write_to_memory(), std::vector(words.begin(), words.end()));
    std::ranges::copy(tables, words.begin());
}

void Studio::play(void (*body)())
{
    load_tables();
    const rig::Rig devices;
    studio::test_body = body;
    schedule_thread(create_thread(studio::retrace_thread, 1));
    run(create_thread(studio::test_thread, 5));
    EXPECT_TRUE(stop_threads(std::chrono::minutes(1)));
}

Recording listen(f64 seconds)
{
    auto& [left, right] = rig::state.heard = {};
    for (s64 i = 0; i < std::lround(60 * seconds); ++i) rig::retrace();
    return {left, right};
}

Wave part(const Wave& wave, f64 from, f64 to)
{
    const auto at = [&](f64 seconds) { return wave.begin() + std::min(s64(seconds * rig::rate), s64(wave.size())); };
    return {at(from), at(to)};
}

f64 loudness(const Wave& wave)
{
    f64 power = 0;
    for (const f64 value : wave) power += value * value;
    return std::sqrt(2 * power / f64(wave.size()));
}

f64 strength(const Wave& wave, f64 frequency)
{
    const f64 turn = 2 * std::numbers::pi;
    const std::complex step = std::polar(1.0, turn * frequency / rig::rate),
                       window_step = std::polar(1.0, turn / f64(wave.size()));
    std::complex<f64> sum, phase = 1, window = 1;
    for (const f64 value : wave) sum += (phase *= step) * (value * (1 - (window *= window_step).real()));
    return std::abs(sum);
}

// The peak of the spectrum, looked for around what the crossings of zero suggest.
f64 frequency(const Wave& wave)
{
    const f64 line = f64(rig::rate) / f64(wave.size());
    f64 peak = 0;
    for (std::size_t i = 1; i < wave.size(); ++i) peak += wave[i - 1] < 0 && wave[i] >= 0 ? line : 0;
    for (f64 step = line; step > 0.01; step /= 2)
        peak += strength(wave, peak + step / 2) > strength(wave, peak - step / 2) ? step / 2 : -step / 2;
    return peak;
}

f64 impurity(const Wave& wave)
{
    const f64 factor = 2 * std::cos(2 * std::numbers::pi * frequency(wave) / rig::rate);
    f64 largest = 0;
    for (std::size_t i = 2; i < wave.size(); ++i)
        largest = std::max(largest, std::abs(wave[i] - factor * wave[i - 1] + wave[i - 2]));
    return largest / loudness(wave);
}

std::vector<f64> onsets(const Wave& wave)
{
    constexpr std::size_t pause = 100;
    std::vector<f64> times;
    for (std::size_t i = 0, quiet = pause; i < wave.size(); ++i)
        if (std::abs(wave[i]) < 0.002) ++quiet;
        else if (std::exchange(quiet, 0) >= pause) times.push_back(f64(i) / rig::rate);
    return times;
}

Sample tone(u32 periods, u32 looped)
{
    constexpr u32 period = 50;
    Sample sample{.values = {}, .loop_start = (periods - looped) * period, .loop_length = looped * period};
    for (u32 i = 0; i < periods * period; ++i)
        sample.values.push_back(s16(32768 * tone_amplitude * std::sin(2 * std::numbers::pi * i / period)));
    return sample;
}

void start_with(Bank bank, u16 object)
{
    bank.add_effects(rig::effect_group, {{0, {.object = object}}});
    bank.add_songs(rig::song_group, {.programs = {{0, {.object = object}}}, .songs = {{0, {}}}});
    rig::start(bank.files());
}
