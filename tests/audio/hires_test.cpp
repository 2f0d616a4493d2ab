/*
 * Checks the mix at twice the game's rate that TaskMixer hands to a HiresOutput. A test writes
 * sound frames into the console's memory, the mixer turns them into the game's own samples at
 * output, and captured.process() takes those words and gives the finer sound that belongs to them.
 * play() repeats this frame by frame and keeps both sounds, and fit() measures how pure a tone
 * came out. take_output() has to follow the run whose output it reads, before another writes over
 * it.
 */
#include "tests/audio/tasks.h"

#include <gmock/gmock.h>

#include <complex>
#include <numeric>

namespace {

constexpr f64 hires_rate = 2 * game_rate;
// In samples of the doubled rate. The game's sample i is heard at 2 * i + 48, thus 24 of the
// game's samples late.
constexpr u32 hires_delay = 48;

struct Hires : testing::Test {
    HiresOutput captured;
    TaskMixer mixer{OrvaneMode::Default, captured};
    std::vector<f32> heard[2], original[2];

    Hires() { start_console(); }

    std::vector<f32> take_output()
    {
        std::vector<f32> samples;
        captured.process({&*output, frame_samples}, samples);
        return samples;
    }

    // A task for each sound frame. The first ones, in which the sound sets in, are not kept.
    void play(u32 frame_count, auto fill)
    {
        for (const orvane::Channel side : {Left, Right}) heard[side] = original[side] = {};
        for (u32 index = 0; index < 2 + frame_count; ++index) {
            fill(new_frame(), index);
            mixer.run(task_of(1), true);
            const std::vector<f32> samples = take_output();
            if (index < 2) continue;
            for (std::size_t i = 0; i < samples.size(); ++i) heard[i % 2].push_back(samples[i]);
            for (u32 i = 0; i < frame_samples; ++i) {
                original[Left].push_back(left_sample(output[i]));
                original[Right].push_back(right_sample(output[i]));
            }
        }
    }
};

struct Tone {
    f64 peak, rest;  // of the sine that fits best, and the mean power's root of what remains
};

// Dividing by turn(i) brings the sought frequency to a standstill, so that it adds up while others
// cancel out. The window, 1 - cos, fades both ends, or else a sine cut off within a turn would
// spread over its neighbours. Its mean is 1, and a real sine has half its peak at the positive
// frequency, hence 2 / count.
Tone fit(const std::vector<f32>& samples, f64 hertz)
{
    const auto turn = [&](std::size_t i) { return std::polar(1.0, 2 * std::numbers::pi * hertz * f64(i) / hires_rate); };
    const f64 count = f64(samples.size());
    std::complex<f64> sum;
    for (std::size_t i = 0; i < samples.size(); ++i)
        sum += samples[i] * (1 - std::cos(2 * std::numbers::pi * f64(i) / count)) * 2 / count / turn(i);
    f64 power = 0;
    for (std::size_t i = 0; i < samples.size(); ++i) power += std::pow(samples[i] - (sum * turn(i)).real(), 2) / count;
    return {std::abs(sum), std::sqrt(power)};
}

}

// Each voice's samples come in a place of their own between other sounds, as in the game's blocks.
TEST_F(Hires, PlaysPureTones)
{
    const struct {
        f64 hertz;
        // In 4096ths: 441 hertz at 0x2400, which is 2.25, sounds as 992.25 hertz.
        u16 pitch;
    } cases[] = {{441, 0x1000}, {441, 0x0567}, {5000, 0x0E01}, {441, 0x1001}, {3000, 0x1ABC}, {441, 0x2400}};
    for (const auto [hertz, pitch] : cases) {
        record_tone(hertz, 8192);
        play(12, [pitch = pitch](orvane::SoundFrame& frame, u32 index) {
            // In odd frames a voice that is silent on the left comes first, so the tone moves
            // between slots 0 and 1 and must still go on unbroken.
            if (index % 2) add_voice(frame, 0, pitch, recording + 1001).envelope[Left] = 0;
            orvane::SampleSource& source = add_voice(frame, position_after(index, pitch), pitch).segments[0];
            // The piece is copied to the same address in each frame, between loud samples of
            // 30000. A mixer that looked there for the voice's past or future would spoil the
            // tone.
            const Ptr<s16> own = delay_line + 64;
            for (int i = -64; i < 600; ++i)
                own[i] = i >= 0 && 2 * i < source.first_bytes ? s16(Ptr<s16>(source.first)[i]) : 30000;
            source.first = own.address;
        });
        const Tone tone = fit(heard[Left], hertz * pitch / orvane::pitch_one);
        EXPECT_NEAR(tone.peak, 8000, 40) << hertz << " " << pitch;
        EXPECT_LT(tone.rest, 0.001 * 8000) << hertz << " " << pitch;
    }
}

TEST_F(Hires, StaysPureWhereAVoicePassesItsOwnPitch)
{
    record_tone(441, 8192);
    play(12, [position = u64(0)](orvane::SoundFrame& frame, u32 index) mutable {
        // Each frame lies on the other side of pitch_one than the last, so a mixer that resamples
        // the two sides differently has a seam at each border.
        const u16 pitch = orvane::pitch_one + (index % 2 ? 1 : -1);
        add_voice(frame, position, pitch);
        // Adds up what the frames really advance, as position_after(index, pitch) would count the
        // earlier ones at this frame's pitch.
        position += position_after(1, pitch);
    });
    EXPECT_LT(fit(heard[Left], 441).rest, 0.002 * 8000);
}

TEST_F(Hires, SetsInWithoutAClick)
{
    record_tone(200, 8192);
    std::vector<f32> left;
    for (u32 index = 0; index < 8; ++index) {
        add_voice(new_frame(), position_after(index, orvane::pitch_one));
        // The first four frames are heard as the game mixed them, then the finer mix takes over.
        mixer.run(task_of(1), index >= 4);
        const std::vector<f32> samples = take_output();
        for (std::size_t i = 0; i < samples.size(); i += 2) left.push_back(samples[i]);
    }
    const auto is_step = [](f32 a, f32 b) { return std::abs(a - b) > 500; };
    EXPECT_EQ(std::ranges::adjacent_find(left, is_step), left.end());
}

TEST_F(Hires, LetsASoundBeginWithoutThePastOfAnother)
{
    // The sound falls silent where the third frame ends, and the voice of the other name plays
    // zeros. Both runs then sound alike, unless the new voice takes over the old one's last
    // samples.
    for (u32 i = 0; i < 8192; ++i) recording[i] = i < 3 * frame_samples ? 16000 : 0;
    std::ranges::fill(std::span(&*delay_line, 1024), s16(0));
    std::vector<f32> alone;
    for (const bool another_begins : {false, true}) {
        play(2, [&](orvane::SoundFrame& frame, u32 index) {
            if (index < 3) add_voice(frame, position_after(index, orvane::pitch_one)).name = 1;
            else if (another_begins) add_voice(frame, 0, orvane::pitch_one, delay_line).name = 2;
            frame.voice_count |= orvane::named_voices;
        });
        if (!another_begins) alone = heard[Left];
    }
    EXPECT_EQ(heard[Left], alone);
}

// Whether it was above its own pitch or not.
TEST_F(Hires, LeavesNoStepWhereAVoiceIsCutOff)
{
    for (u32 i = 0; i < 8192; ++i) recording[i] = 8000;
    for (const u16 pitch : {u16(0x0C00), u16(0x1400)}) {
        play(6, [pitch = pitch](orvane::SoundFrame& frame, u32 index) {
            if (index < 4) add_voice(frame, position_after(index, pitch), pitch);
            // True becomes 1, the bit of slot 0, in the one frame after the voice's last.
            frame.stopped_voices = index == 4;
        });
        // At half gain the level is 4000, so an abrupt end would be a step of twenty times the
        // limit.
        const auto step = std::ranges::adjacent_find(heard[Left], [](f32 a, f32 b) { return std::abs(a - b) > 200; });
        EXPECT_EQ(step, heard[Left].end()) << pitch;
    }
}

TEST_F(Hires, KeepsWhatTheGamesRateCannotHold)
{
    record_tone(8000, 8192);
    play(8, [](orvane::SoundFrame& frame, u32 index) { add_voice(frame, position_after(index, 0x2000), 0x2000); });
    EXPECT_GT(fit(heard[Left], 16000).peak, 7500);
    // Where 16000 hertz would fold to at the game's rate.
    EXPECT_LT(fit(heard[Left], game_rate - 16000).peak, 10);

    // But not what its own rate can't.
    record_tone(10800, 8192);
    play(8, [](orvane::SoundFrame& frame, u32 index) { add_voice(frame, position_after(index, 0x2900), 0x2900); });
    // 10800 hertz at 0x2900 / 0x1000 = 2.5625 makes 27675. At 0 hertz the fitted wave is a
    // constant, so the rest is about the strength of whatever is heard.
    EXPECT_LT(fit(heard[Left], 0).rest, 80);
}

TEST_F(Hires, FollowsTheGamesMix)
{
    record_tone(147, 1024, 8000);
    effects->delay_line = delay_line;
    effects->length = 4 * frame_samples;
    effects->tap_count = 2;
    effects->tap_delays[0] = 300;
    effects->tap_delays[1] = 500;
    effects->tap_gains[0] = effects->tap_gains[1] = effects->filter[0] = effects->filter[3] = 0x3000;
    effects->filter_gain = 0x6000;
    state->base_high[Left] = 0;
    state->base_low[Left] = 1000;
    state->base_low[Effects] = 500;

    play(24, [](orvane::SoundFrame& frame, u32 index) {
        frame.effects = effects;
        frame.delay_block = index % 4;
        // Changes that the game makes by itself, outside the mixer, and that the finer mix has to
        // follow.
        if (index == 12)
            for (u32 i = 0; i < 4 * frame_samples; ++i) delay_line[i] = delay_line[i] / 2;
        if (index == 18)
            for (auto& sample : state->rear) sample = -sample;

        // A wave of 150 samples, looped in either way.
        for (const u16 pitch : {u16(0x0C00), u16(0x1400)}) {
            const u64 position = position_after(index, pitch) % (150 << 16);
            orvane::Voice& voice = add_voice(frame, u16(position), pitch);
            voice.start_offset = u16(position >> 16);
            // Six samples more than the loop, since interpolation near end_point reads past it.
            voice.segments[0].first_bytes = 2 * 156;
            voice.segments[1].first = recording.address;
            voice.segments[1].first_bytes = 2 * 256;
            voice.format_word = orvane::pcm_counts(156, 256);
            voice.end_point = 150;
            // One voice loops within segment 0 and the other goes on in segment 1, which begins
            // with the same wave.
            voice.restart_point = pitch == 0x1400 ? orvane::restart_in_segment_1 : 0;
            // The gain goes on smoothly across frames: 192 samples at 1 << 16 lead to the next
            // frame's start.
            voice.envelope[Right] = s32(index * frame_samples << 16);
            voice.envelope_step[Right] = 1 << 16;
            voice.envelope[Rear] = voice.envelope[Effects] = half_gain / 2;
        }
    });
    for (const orvane::Channel side : {Left, Right}) {
        u32 far_off = 0;  // as it rings around the steps that the game made in its ring and its rear
        for (std::size_t i = 0; 2 * i + hires_delay < heard[side].size(); ++i)
            far_off += std::abs(heard[side][2 * i + hires_delay] - original[side][i]) > 40;
        EXPECT_LT(far_off, 40u) << side;
    }
}

// The mix may set in when the game has long been playing. What it finds in the filter then goes round with the echoes.
TEST_F(Hires, TakesOverWhatTheEchoesFilterHolds)
{
    effects->delay_line = delay_line;
    effects->length = 4 * frame_samples;
    effects->tap_count = 1;
    effects->tap_delays[0] = frame_samples;
    // Almost 1, and the tap looks back one frame, so the same three samples return in each frame
    // with hardly a loss.
    effects->tap_gains[0] = effects->filter[0] = effects->filter_gain = 0x7FFF;
    for (u32 i = 1; i < 4; ++i) state->filter_history[i] = 3000 * i;
    play(3, [](orvane::SoundFrame& frame, u32 index) {
        frame.effects = effects;
        frame.delay_block = index % 4;
    });
    const auto sum_of = [](const std::vector<f32>& samples) { return std::accumulate(samples.begin(), samples.end(), 0.0); };
    EXPECT_NEAR(sum_of(original[Left]), 3 * 18000, 100);
    EXPECT_NEAR(sum_of(heard[Left]), 3 * (2 * 18000 + 3000), 100) << "the newest stands in for the one after it";
}

TEST_F(Hires, GivesWayWhereTheBufferIsNotTheMixers)
{
    record_tone(441, 8192);
    play(1, [](orvane::SoundFrame& frame, u32 index) { add_voice(frame, position_after(index, orvane::pitch_one)); });
    std::vector<f32> expected = take_output();
    output[190] = stereo_word(100, -10);
    output[191] = stereo_word(200, -20);
    // The changed words are drawn out to the doubled rate by their means, 150 between 100 and 200,
    // and the last one is repeated.
    std::ranges::copy(std::array{100, -10, 150, -15, 200, -20, 200, -20}, expected.end() - 8);
    EXPECT_EQ(take_output(), expected);
    EXPECT_EQ(captured.statistics().without_match, 2u);

    const auto frames_found = [&] {
        const u64 before = captured.statistics().played;
        take_output();
        return captured.statistics().played - before;
    };
    // With 31 buffers after it the first is still found; the 32nd pushes it out.
    for (u32 i = 1; i <= 32; ++i) {
        EXPECT_EQ(frames_found(), 190u) << i;
        new_frame(0, output + i * frame_samples);
        mixer.run(task_of(1), true);
    }
    EXPECT_EQ(frames_found(), 0u) << "only so many buffers are kept";

    new_frame();
    // The sound frame stays the same, so a run without the finer mix has to drop what an earlier
    // one left for this buffer.
    for (const bool is_wanted : {true, false, true}) {
        mixer.run(task_of(1), is_wanted);
        EXPECT_EQ(frames_found(), is_wanted ? frame_samples : 0);
    }
    for (const char* name : {"native", "lle", "compare"})
        EXPECT_FALSE(TaskMixer(orvane_mode_named(name), captured).orvane_hires_mix_active(true));
    EXPECT_EQ(orvane_mode_named("LLE"), OrvaneMode::Default);
}
