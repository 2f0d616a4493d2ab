#include "tests/game/sound/library/studio.h"

#include "game/sound/library/speech/gsm.h"
#include "game/sound/library/speech/speech.h"

#include <gsm.h>

#include <memory>
#include <numbers>
#include <random>

using cartridge::File;

using Packed = std::array<gsm_byte, sizeof(gsm_frame)>;
using Samples = std::array<gsm_signal, speech_frame_samples>;
using Codec = std::unique_ptr<gsm_state, decltype(&gsm_destroy)>;

static Codec make_codec() { return {gsm_create(), gsm_destroy}; }

// A hum that repeats every 20 samples.
static std::vector<Packed> hum(u32 frames)
{
    const Codec encoder = make_codec();
    std::vector<Packed> packed(frames);
    for (Packed& frame : packed) {
        Samples samples;
        for (u32 i = 0; i < samples.size(); ++i) samples[i] = s16(9000 * std::sin(std::numbers::pi * i / 10));
        gsm_encode(encoder.get(), samples.data(), frame.data());
    }
    return packed;
}

// Two silent frames, then these.
static File clip_of(std::vector<Packed> frames)
{
    std::vector<u32> words;
    u32 position = 0;
    const auto put = [&](u32 value, u32 bits) {
        for (u32 i = 0; i < bits; ++i, ++position) {
            words.resize(position / 32 + 1);
            words.back() |= (value >> i & 1) << position % 32;
        }
    };
    put(1, 1), put(1, 4);
    const Codec codec = make_codec();
    for (u32 i = 0; i < frames.size(); ++i) {
        if (i % 128 == 0) put(0, 1), put(std::min(u32(frames.size()) - i, 128u) - 1, 7);
        std::array<gsm_signal, 76> fields;
        gsm_explode(codec.get(), frames[i].data(), fields.data());
        const std::string widths = "66554433", block = "7226" + std::string(13, '3');
        for (u32 j = 0; j < fields.size(); ++j) put(u32(fields[j]), u32(j < 8 ? widths[j] : block[(j - 8) % 17]) - '0');
    }
    File clip;
    clip.add<u32>(0, (frames.size() + 2) << 16, words.size() + 3);
    for (const u32 word : words) clip.add<u32>(word);
    return clip;
}

// Frames of random bits reach every table and overflow every sum.
TEST_F(Game, SpeechDecodesAsTheStandardSays)
{
    std::vector frames = hum(30);
    std::minstd_rand random;
    for (int i = 0; i < 90; ++i) {
        std::ranges::generate(frames.emplace_back(), [&] { return u8(random() >> 8); });
        frames.back()[0] = GSM_MAGIC << 4 | (frames.back()[0] & 15);
    }
    const Local<SpeechReader> reader;
    const Local<GsmDecoderState> state;
    const Local<s16> output(speech_frame_samples);
    const Local<u8> packed(sizeof(Packed));
    state->lag = reader->decoder.lag = GsmDecoderState::shortest_lag;
    write_bytes(address_of(reader->ring), clip_of(frames).bytes);
    reader->bit_position = 96;
    const auto decoded = [&] {
        Samples samples;
        std::copy_n(&*output, samples.size(), samples.begin());
        return samples;
    };
    for (int i = 0; i < 2; ++i) gsm_decode_frame(*reader, output);

    const Codec peer = make_codec();
    for (Packed& frame : frames) {
        Samples expected;
        ASSERT_EQ(gsm_decode(peer.get(), frame.data(), expected.data()), 0);
        gsm_decode_frame(*reader, output);
        ASSERT_EQ(decoded(), expected);
        write_bytes(packed, frame);
        gsm_decode_packed(*state, packed, output);
        ASSERT_EQ(decoded(), expected);
    }
}

// A long clip at the high rate, which ends with its fifth piece, and one that is shorter than its ring at the low rate.
static void start_with_clips(u32 flags)
{
    rig::start(Bank().files());
    speech_stream_init(flags);
    const File first = clip_of(hum(157)), second = clip_of(hum(5));
    const u32 bank = rig::on_cartridge(File().add<u32>(2, 1 << 24 | 12, 12 + first.size()));
    rig::on_cartridge(first), rig::on_cartridge(second);
    ASSERT_TRUE(speech_set_bank(bank, 0));
}

static s32 say(u32 clip, u32 rate = 0) { return speech_start(clip, rate, 100, 127, 0, 0, 0); }

SOUND_TEST(SpeechPlaysToItsEnd)
{
    for (const auto& [clip, seconds, pitch] : {std::tuple{0, 1.57, 800}, {1, 0.1, 400}}) {
        start_with_clips(clip == 0 ? keep_speech_buffers : 0);
        const std::size_t blocks = rig::state.blocks.size();
        const s32 id = say(u32(clip));
        const Wave wave = listen(2.7).left;
        const std::vector starts = onsets(wave);
        ASSERT_EQ(starts.size(), 1u);
        for (f64 time = starts[0] + 0.03; time + 0.05 < starts[0] + seconds; time += 0.05)
            EXPECT_NEAR(frequency(part(wave, time, time + 0.05)), pitch, 5) << time;
        EXPECT_LT(loudness(part(wave, starts[0] + seconds + 0.01, 3)), 0.0001);
        EXPECT_TRUE(!speech_is_active(id) && sound_all_voices_idle() && rig::state.blocks.size() == blocks);
        speech_stream_exit();
    }
}

SOUND_TEST(SpeechHasTwoChannelsThatComeBack)
{
    EXPECT_EQ(say(0), no_handle);
    start_with_clips(0);
    EXPECT_TRUE(say(2) == no_handle && say(0, 600) == no_handle);
    const s32 first = say(0, 8000), second = say(0);
    EXPECT_EQ(say(0), no_handle);
    EXPECT_TRUE(speech_stop(second) && !speech_is_active(second));

    EXPECT_TRUE(speech_set_mix(first, 127, 127, 0, 0));
    const auto [left, right] = listen(1);
    EXPECT_LT(loudness(left), loudness(right) / 20);
    f32 duration = 0;
    EXPECT_NEAR(speech_get_time(first, duration), 0.8, 0.1);
    EXPECT_NEAR(duration, 3, 0.1);

    sound_stop_all();
    listen(0.2);
    EXPECT_FALSE(speech_is_active(first));
    say(0);
    listen(0.5);
    speech_stream_exit();
    EXPECT_TRUE(sound_all_voices_idle());
}
