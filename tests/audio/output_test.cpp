#include "tests/audio/tasks.h"
#include "tests/folder.h"
#include "tests/output_of.h"

#include <gmock/gmock.h>

#include <random>

#include <samplerate.h>

constexpr u32 output_rate = OutputPath::output_rate;
constexpr std::size_t limiter_delay = 2 * 144;

TEST(Resampler, AgreesWithLibsamplerate)
{
    for (const u32 rate : {22050u, 44100u, 96000u}) {
        for (const f64 hertz : {1000, 5000, 8000}) {
            std::vector<f32> tone;
            for (u32 i = 0; i < rate / 20; ++i) tone.insert(tone.end(), {f32(wave(hertz, i, rate)), f32(wave(300, i, rate))});

            std::vector<f32> theirs(2 * output_rate / 20), ours;
            SRC_DATA job{tone.data(), theirs.data(),          std::ssize(tone) / 2, std::ssize(theirs) / 2, 0, 0,
                         1,           f64(output_rate) / rate};
            ASSERT_EQ(src_simple(&job, SRC_SINC_BEST_QUALITY, 2), 0);

            OutputResampler resampler;
            resampler.set_rates(rate, output_rate);
            for (std::size_t i = 0; i + 50 <= tone.size(); i += 50) resampler.process(std::span(tone).subspan(i, 50), ours);
            ASSERT_GT(ours.size(), 4400u);
            for (std::size_t i = 800; i < 4000; ++i)
                ASSERT_NEAR(ours[i], theirs[i], std::pow(10, -70.0 / 20)) << rate << " " << hertz;
        }
    }
}

TEST(Limiter, LeavesQuietSoundAloneAndHoldsAnyOther)
{
    std::mt19937 random;
    OutputLimiter limiter(output_rate);
    for (const f32 peak : {0.9f, 1.1f, 50.f, 0.f, 0.9f}) {
        std::vector<f32> sound(2 * output_rate / 2);
        for (f32& sample : sound) sample = std::uniform_real_distribution(-peak, peak)(random);
        std::vector<f32> limited = sound;
        limiter.process(limited);
        EXPECT_LE(std::ranges::max(limited), 1);
        EXPECT_GE(std::ranges::min(limited), -1);
        EXPECT_EQ(std::equal(limited.begin() + limiter_delay, limited.end(), sound.begin()), peak <= 0.9f) << peak;
    }
    EXPECT_EQ(limiter.statistics().times_engaged, 1u);
    EXPECT_NEAR(limiter.statistics().lowest_gain, 0.02, 0.001);
}

TEST(Limiter, FadesBeforeAPeak)
{
    std::vector<f32> sound(2 * 1000, 0.5f);
    constexpr std::size_t spike = 2 * 300;
    sound[spike] = 2;
    OutputLimiter(output_rate).process(sound);
    EXPECT_EQ(sound[spike - 1], 0.5f);
    EXPECT_NEAR(sound[spike + limiter_delay / 2], 0.375, 0.002);
    EXPECT_NEAR(sound[spike + limiter_delay], 1, 1e-6);
    EXPECT_NEAR(sound[spike + limiter_delay + 1], 0.25, 1e-6);
    EXPECT_NEAR(sound.back(), 0.288, 0.002);

    std::vector<f32> full(2 * 1000, 1);
    OutputLimiter(output_rate).process(full);
    EXPECT_NEAR(full.back(), 0.97616, 1e-5);
}

TEST(OutputPath, KeepsToTheDevicesClock)
{
    start_console();
    for (const f64 speed : {0.996, 1.002}) {
        Playback playback;
        for (int retrace = 0; retrace < 12 * 60; ++retrace) playback.retrace(speed);
        EXPECT_EQ(playback.gaps, 0u);
        EXPECT_NEAR(playback.latency, 29 + (1 - speed) * 5000, 4);

        playback.retrace(0, 0.3);  // the device stands still
        for (int retrace = 0; retrace < 30; ++retrace) playback.retrace(speed);
        EXPECT_LT(playback.queued, 0.11 * output_rate);
        EXPECT_EQ(playback.gaps, 0u);
    }
}

TEST(OutputPath, ChangesTheVolumeAndFollowsAGapWithoutAStep)
{
    const auto has_step = [](std::span<const f32> samples) {
        const auto is_far = [](f32 a, f32 b) { return std::abs(a - b) > 0.01f; };
        return std::ranges::adjacent_find(samples, is_far) != samples.end();
    };
    start_console();
    HiresOutput hires;
    OutputPath path({}, hires);
    std::fill_n(&*output, frame_samples, stereo_word(32767, 32767));
    std::vector<f32> played;
    for (const f64 volume : {100, 100, 20, 0, 50, 50})
        std::ranges::copy(path.process({&*output, frame_samples}, {game_rate, false, volume, 1392}),
                          std::back_inserter(played));
    EXPECT_FALSE(has_step(std::span(played).subspan(400)));
    EXPECT_NEAR(played.back(), 0.25, 1e-4);
    EXPECT_FALSE(has_step(path.process({&*output, frame_samples}, {game_rate, false, 50, 0})));
}

TEST(OutputPath, ChangesTheQualityWithoutAClick)
{
    start_console();
    HiresOutput hires;
    OutputPath path({}, hires);
    std::vector<f32> played;
    for (u32 buffer = 0; buffer < 30; ++buffer) {
        for (u32 i = 0; i < frame_samples; ++i) {
            const s16 sample = s16(std::lround(16000 * wave(200, f64(buffer * frame_samples + i))));
            output[i] = stereo_word(sample, sample);
        }
        const std::span samples = path.process({&*output, frame_samples}, {game_rate, buffer / 10 == 1, 100, 1392});
        if (buffer >= 5) played.insert(played.end(), samples.begin(), samples.end());
    }
    f32 largest_bend = 0;
    for (std::size_t i = 4; i < played.size(); i += 2)
        largest_bend = std::max(largest_bend, std::abs(played[i] - 2 * played[i - 2] + played[i - 4]));
    EXPECT_LT(largest_bend, 0.01f);
}

TEST(OutputPath, FollowsItsConditionsAtOnceAndDumps)
{
    start_console();
    const TestFolder folder;
    const std::string audio = folder.path / "audio.wav", played = folder.path / "output.wav";
    HiresOutput hires;
    OutputPath path({.audio_dump = audio, .output_dump = played}, hires);
    std::fill_n(&*output, frame_samples, stereo_word(16384, -8192));

    const struct {
        OutputPath::Conditions conditions;
        f64 frames, left;
    } cases[] = {
        {{24000, false, 100, 0}, 1392, 0.25},  // the queue is filled
        {{24000, false, 100, 1392}, 384, 0.25}, {{24000, false, 40, 1392}, 384, 0.1},  {{24000, false, 40, 4800}, 384, 0.1},
        {{0, false, 100, 1392}, 1920, 0.25},    {{24000, true, 100, 1392}, 352, 0.25},
    };
    testing::internal::CaptureStderr();
    for (const auto& step : cases) {
        const std::span<const f32> samples = path.process({&*output, frame_samples}, step.conditions);
        EXPECT_NEAR(f64(samples.size() / 2), step.frames, 2);
        EXPECT_NEAR(samples.end()[-2], step.left, 1e-4);
        EXPECT_NEAR(samples.end()[-1], -step.left / 2, 1e-4);
    }
    path.print_report();
    OutputPath({.audio_dump = folder.path, .output_dump = ""}, hires).process({&*output, 1}, cases[0].conditions);
    const std::string told = testing::internal::GetCapturedStderr();
    EXPECT_THAT(told,
                testing::StartsWith("[audio] frequency 24000 Hz\n[audio] frequency 4000 Hz\n[audio] frequency 48000 Hz\n"
                                    "  audio: 6 buffers, 2688 samples, peak 16384\n"
                                    "  audio queue: mean 36.0 ms, max 100.0 ms; of 6 buffers, 3 drained, 1 found it empty\n"));
    EXPECT_THAT(told, testing::HasSubstr("0 frames played, 192 without a match\n[audio] can't write " + folder.path.string()));

    EXPECT_EQ(output_of("/usr/bin/python3 tests/audio/last_frame.py " + audio).str(), "48000 1344 0.5 -0.25\n");
    EXPECT_THAT(output_of("/usr/bin/python3 tests/audio/last_frame.py " + played).str(),
                testing::MatchesRegex("48000 37.. 8192 -4096\n"));
}
