/*
 * Tests two mixers for the same audio tasks, high_level and orvane_mixer, by what they leave in
 * the console's memory. new_frame() and add_voice() describe the sound there, a mixer runs over
 * it, and the tests read output and state. The Mixers tests hold for both within some rounding,
 * while the Tasks tests also pin where the two differ, what TaskMixer logs and compares, and that
 * random content leaves the memory behind the console's alone. The VectorUnit tests look at the
 * arithmetic and the memory moves by themselves.
 */
#include "audio/high_level_mixer.h"
#include "audio/microcode_mixer.h"
#include "audio/vector_unit.h"
#include "tests/audio/tasks.h"

#include <gmock/gmock.h>

#include <map>
#include <random>

using testing::ElementsAre;

namespace {

using Mix = void(u8* memory, const AudioTask& task);
void high_level(u8* memory, const AudioTask& task) { orvane_v1_task(memory, task); }

struct Tasks : testing::Test {
    // The default seed gives the same numbers in each run, so a failure can be repeated.
    std::mt19937 random;

    Tasks() { start_console(); }
};

// What holds for both, but for their rounding.
struct Mixers : Tasks, testing::WithParamInterface<Mix*> {
    void mix(u32 frame_count = 1) { GetParam()(guest::memory, task_of(frame_count)); }
};
INSTANTIATE_TEST_SUITE_P(Both, Mixers, testing::Values(high_level, orvane_mixer));

constexpr f64 rounding = 3;

s16 left(u32 i) { return left_sample(output[i]); }
s16 right(u32 i) { return right_sample(output[i]); }

// What the first row of the interpolation table makes of four samples, at half gain.
f64 heard(auto sample)
{
    // The weights add up to 32779, a little over 32768, so a steady 20000 comes out as 10003
    // instead of 10000.
    return (3129.0 * sample(0) + 26285.0 * sample(1) + 3398.0 * sample(2) - 33.0 * sample(3)) / 32768 / 2;
}

// A ring of three blocks with one tap at 200 samples, further back than a block of 192 is long.
// The tap and the filter's gain both halve the sound, so an echo comes back at a quarter of its
// strength.
void install_echo(orvane::SoundFrame& frame, u32 block)
{
    effects->delay_line = delay_line;
    effects->length = 3 * frame_samples;
    effects->tap_count = 1;
    effects->tap_delays[0] = 200;
    effects->tap_gains[0] = 0x4000;
    effects->filter_gain = 0x4000;
    effects->filter[1] = 0x7FFF;
    frame.effects = effects;
    frame.delay_block = block % 3;
}

}

TEST_P(Mixers, PlayAVoiceAtItsPitchAndGains)
{
    for (u32 i = 0; i < 512; ++i) recording[i] = 60 * i;
    for (const u16 pitch : {u16(0x0555), u16(0x1000), u16(0x1ABC), u16(0x2000)}) {
        orvane::Voice& voice = add_voice(new_frame(), 0x6'8000, pitch);
        voice.envelope_step[Right] = -half_gain / 192;
        mix();
        for (u32 i = 0; i < frame_samples; ++i) {
            // The position starts at 6.5, and the second of the four taps weighs most, which puts
            // the sound one sample further, at 7.5.
            const f64 sample = 60 * (7.5 + i * pitch / 4096.0);
            ASSERT_NEAR(left(i), sample / 2, 5 + sample / 1000) << pitch << " " << i;
            ASSERT_NEAR(right(i), -sample / 2 * i / 192, 5 + sample / 1000) << pitch << " " << i;
        }
        EXPECT_THAT(state->last_samples[0], ElementsAre(left(191), right(191), 0, 0));
    }
}

TEST_P(Mixers, JoinPiecesAndLoop)
{
    for (u32 i = 0; i < 2048; ++i) recording[i] = s16(random());
    for (const bool in_segment_1 : {false, true}) {
        orvane::Voice& voice = add_voice(new_frame());
        // 40 samples here and 72 at recording + 500 make one run of 112, and the loop's end at 100
        // lies in the second piece.
        voice.segments[0].first_bytes = 2 * 40;
        // The address goes in without its top byte, and still has to lead to the same memory.
        voice.segments[0].second = (recording + 500).address & 0xFFFFFF;
        voice.segments[0].second_bytes = 2 * 72;
        voice.segments[1].first = (recording + 1000).address;
        voice.segments[1].first_bytes = 2 * 200;
        voice.format_word = orvane::pcm_counts(112, in_segment_1 ? 200 : 0);
        voice.start_offset = 3;
        voice.end_point = 100;
        voice.restart_point = in_segment_1 ? orvane::restart_in_segment_1 | 16 : 52;
        mix();
        for (u32 i = 0, position = 3; i < frame_samples; ++i, ++position) {
            if (position == 100) position = in_segment_1 ? 1016 : 52;
            const auto sample = [&](u32 tap) -> s16 {
                const u32 place = position + tap;
                // Places from 1000 on stand for segment 1. Place 52 is 12 samples into the second
                // piece, thus at recording + 512. Taps beyond the loop's end go on reading the
                // piece instead of jumping back.
                return recording[place >= 40 && place < 1000 ? place + 460 : place];
            };
            ASSERT_NEAR(left(i), heard(sample), rounding) << in_segment_1 << " " << i;
        }
    }
}

TEST_P(Mixers, EndWithTheVoiceThatNamesTheOutput)
{
    for (u32 i = 0; i < 512; ++i) recording[i] = 20000;
    orvane::SoundFrame& frame = new_frame();
    // 20000 at a sixteenth of half gain is 625. Eighteen of these stay below the limit, so the
    // right side tells how many voices were mixed, while the left is clamped.
    for (int i = 0; i < 20; ++i) add_voice(frame).envelope[Right] = half_gain / 16;
    frame.voices[17].output = output;
    mix();
    EXPECT_EQ(left(100), 32767);
    EXPECT_NEAR(right(100), 18 * 625, 18 * 2);
    EXPECT_NEAR(state->last_samples[17][Left], 10000, 10);
    EXPECT_EQ(state->last_samples[18][Left], 0);
}

TEST_P(Mixers, CarryTheirStateFromTheFirstFrameToTheLast)
{
    // The mixer reads the first frame's state and writes the last frame's, leaving the first as it
    // was.
    const Ptr<orvane::MixState> later_state = state + 1;
    state->base_high[Effects] = 0x10;
    state->base_high[Right] = state->base_low[Right] = 0xFFFF;
    // Slot 0 isn't stopped, so this must not be heard. Slot 31 is, and its 1000 goes into the left
    // base, which falls to 969 in the first frame and 939 in the second.
    state->last_samples[0][Left] = 5000;
    state->last_samples[31][Left] = 1000;
    state->rear[7] = -32768;
    new_frame(0).stopped_voices = 1u << 31;
    orvane::SoundFrame& second = new_frame(1, output + frame_samples);
    second.state = later_state;
    for (u32 i = 0; i < 512; ++i) recording[i] = 2000;
    orvane::Voice& voice = add_voice(second);
    // What goes to the rear is kept in the state for the frame after, so the second frame's output
    // has none of it.
    voice.envelope[Rear] = std::exchange(voice.envelope[Left], 0);
    install_echo(second, 1);
    mix(2);

    EXPECT_EQ(output[0], stereo_word(969, -1));
    // The rear is added on the left and subtracted on the right. -(-32768) is clamped to 32767
    // before -1 is added, hence 32766.
    EXPECT_EQ(output[7], stereo_word(-32768 + 969, 32766));
    EXPECT_EQ(output[frame_samples + 7], stereo_word(939, -1));
    // 0x100000 = 1048576 falls to 1017088 in the first frame and to 986545 in the second.
    EXPECT_EQ(later_state->base_high[Effects] << 16 | later_state->base_low[Effects], 986545);
    EXPECT_NEAR(later_state->rear[7], 1000, rounding);
    EXPECT_EQ(delay_line[frame_samples + 7], 32767) << "what stopped voices leave behind has an echo";
    EXPECT_EQ(state->base_high[Effects], 0x10);
    EXPECT_EQ(state->rear[7], -32768);
}

TEST_P(Mixers, EchoRoundTheDelayLine)
{
    // The tap reaches this place from sample 190, as 190 - 200 + 576 = 566.
    delay_line[3 * frame_samples - 10] = 16000;
    std::map<std::size_t, s16> echoes;
    for (u32 block = 0; block < 4; ++block) {
        install_echo(new_frame(), block);
        mix();
        for (u32 i = 0; i < frame_samples; ++i) {
            ASSERT_EQ(left(i), right(i));
            if (left(i)) echoes[block * frame_samples + i] = left(i);
        }
    }
    // The filter delays by two samples, and takes the first echo over the edge of a task.
    using testing::Pair;
    // 190 + 200 + 2 = 392 and 392 + 200 + 2 = 594. The next would be at 796, past the four blocks'
    // 768.
    EXPECT_THAT(echoes, ElementsAre(Pair(190, 8000), Pair(392, 2000), Pair(594, 500)));
}

TEST_F(Tasks, DecodeAdpcmAsItsRecursion)
{
    constexpr f64 newer = 1.25, older = -0.5;
    constexpr int entry = 5, shift = 4;
    // What becomes of a single 1: first 1.25, then 1.25 * 1.25 - 0.5 = 1.0625. With this the
    // codebook gives eight samples at once from the two before them. Its rows are the older and
    // the newer one's share in 2048ths: the first starts with -1024, the second with 2560 and
    // 2176.
    f64 response[9] = {1, newer};
    for (int n = 2; n <= 8; ++n) response[n] = newer * response[n - 1] + older * response[n - 2];
    for (int n = 0; n < 8; ++n) {
        codebook->entries[entry][0][n] = std::lround(2048 * older * response[n]);
        codebook->entries[entry][1][n] = std::lround(2048 * response[n + 1]);
    }

    std::vector<f64> expected;
    const Ptr<orvane::AdpcmGroup> groups = recording.as<orvane::AdpcmGroup>();
    for (int frame = 0; frame < 8; ++frame) {
        orvane::AdpcmGroup& group = groups[frame / 2];
        for (auto& sample : group.first_samples[frame % 2]) expected.push_back(s16(sample = s16(random()) / 8));
        auto& codes = group.codes[frame % 2];
        // The high half alternates between 5 and 13, which must both mean entry 5.
        codes[0] = (entry + 8 * (frame % 2)) << 4 | shift;  // there are only eight entries
        for (int i = 1; i < 16; ++i) {
            const s8 code = s8(random());
            codes[i] = code;
            // The high half comes first, and both have a sign: 0x7F gives 7 and -1, which at 4096
            // >> 4 = 256 make 1792 and -256.
            for (const int residual : {code >> 4, s8(code << 4) >> 4})
                expected.push_back(newer * expected.end()[-1] + older * expected.end()[-2] + residual * (4096 >> shift));
        }
    }

    orvane::Voice& voice = add_voice(new_frame());
    voice.format_word = codebook.address;
    for (const int segment : {0, 1}) {
        voice.segments[segment].first = (groups + 2 * segment).address;
        // Two groups have 80 bytes. The cut after 50 lies inside the second group, so the pieces
        // have to be joined before decoding.
        voice.segments[segment].first_bytes = 50;
        voice.segments[segment].second = (groups + 2 * segment).address + 50;
        voice.segments[segment].second_bytes = 30;
        voice.adpcm_frames[segment] = 3 + segment;
    }
    // One whole frame of 32 samples and 8 of the next. The whole one isn't decoded, so three
    // frames are enough for segment 0. They are laid to end at 512, and segment 1 begins at 0.
    voice.skip[0] = 40;
    const VoiceBlock block = read_voice(TaskMemory(guest::memory), voice);
    EXPECT_EQ(block.start, 512 - 96 + 8);
    for (u32 i = 0; i < 96; ++i) ASSERT_NEAR(block.samples[512 - 96 + i], expected[32 + i], 6) << i;
    for (u32 i = 0; i < 128; ++i) ASSERT_NEAR(block.samples[i], expected[128 + i], 6) << i;
}

TEST_F(Tasks, ShowWhereTheMicrocodeDiffers)
{
    const auto both = [](u32 i) {
        high_level(guest::memory, task_of(1));
        const s16 first = left(i);
        orvane_mixer(guest::memory, task_of(1));
        return std::pair<int, int>(first, left(i));
    };
    for (u32 i = 0; i < 512; ++i) recording[i] = 1;
    orvane::Voice& voice = add_voice(new_frame());
    EXPECT_EQ(both(0), std::pair(-1, 1)) << "rounding";

    for (u32 i = 0; i < 512; ++i) recording[i] = i < 3 ? 0 : 10000;
    // At sample 191 the gain is 0.5 * (1 + 1.91), about 1.455. The first mixer wraps it round to
    // -0.545 and the microcode stops at 1.
    voice.envelope_step[Left] = half_gain / 100;
    EXPECT_EQ(both(191), std::pair(-5451, 10004)) << "an envelope that overflows";

    // Three samples on, the first mixer reads the 10000s. The microcode drops the address's low
    // bits and begins at the zeros again, where just the last tap, whose weight is negative, finds
    // a 10000.
    voice.segments[0].first += 6;
    EXPECT_EQ(both(0), std::pair(5000, -5)) << "an address that is no multiple of eight";

    // The microcode reads its table from the task's data, so emptying the first row silences it,
    // but not the first mixer.
    for (u32 i = 0; i < 4; ++i) Ptr<s16>(microcode_data + orvane::resample_lut_place)[i] = 0;
    EXPECT_EQ(both(0), std::pair(5000, 0)) << "the task's own table";
}

TEST(VectorUnit, RoundsSaturatesAndCarries)
{
    using rsp::all;
    rsp::VectorUnit unit;
    // The product is doubled and rounded: 2 * 16384 + 32768 = 65536 gives 1, while -16384 gives 0.
    // The square of -32768 doesn't fit and is clamped.
    EXPECT_THAT(unit.vmulf({-32768, 16384, -16384, 32767}, {-32768, 1, 1, -32768}),
                ElementsAre(32767, 1, 0, -32767, 0, 0, 0, 0));
    // The sum wraps, and each lane's carry is kept for the next vadd or vsub, which uses it up.
    // 32767 + 1 carries nothing, as the carry goes by unsigned numbers.
    EXPECT_THAT(unit.vaddc({-1, -1, 32767, -1}, all(1)), ElementsAre(0, 0, -32768, 0, 1, 1, 1, 1));
    EXPECT_THAT(unit.vadd({0, 32767, 32767, -32768}, {0, 0, 1, -2}), ElementsAre(1, 32767, 32767, -32768, 0, 0, 0, 0));
    EXPECT_EQ(unit.vadd(all(0), all(0)), all(0));
    unit.vaddc({-1}, all(1));
    EXPECT_THAT(unit.vsub({0, -32768}, all(1)), ElementsAre(-2, -32768, -1, -1, -1, -1, -1, -1));
    EXPECT_THAT(unit.vlt({-1, 0, 1}, all(0)), ElementsAre(-1, 0, 0, 0, 0, 0, 0, 0));
    EXPECT_THAT(unit.vmrg(all(1), all(2)), ElementsAre(1, 2, 2, 2, 2, 2, 2, 2));
}

// Numbers of 32 bits in two halves, times a constant, plus another such product.
TEST(VectorUnit, MultipliesNumbersOfTwoHalves)
{
    using rsp::Vector, rsp::VectorUnit;
    const auto number = [](const Vector& high, const Vector& low, std::size_t i) { return high[i] << 16 | u16(low[i]); };
    std::minstd_rand random;
    const auto any = [&] { return rsp::each([&](std::size_t) { return s16(random() >> random() % 16); }); };
    for (int round = 0; round < 1000; ++round) {
        VectorUnit unit;
        const Vector high = any(), low = any(), factor = any(), sum_high = any(), sum_low = any();
        // The accumulator gathers the parts, so the order of calls counts: vmudn starts it anew,
        // and the later steps add to it.
        unit.vmudn(low, factor);
        unit.vmadh(high, factor);
        const Vector upper = unit.vsar(VectorUnit::Middle), lower = unit.vsar(VectorUnit::Low);
        const Vector shifted = unit.vmadn(sum_low, rsp::all(1)), saturated = unit.vmadh(sum_high, rsp::all(1));
        unit.vmudl(low, factor);
        const Vector fraction = unit.vmadm(high, factor), fraction_low = unit.vsar(VectorUnit::Low);
        for (std::size_t i = 0; i < rsp::element_count; ++i) {
            const s64 product = s64(number(high, low, i)) * factor[i], with_sum = product + u16(sum_low[i]);
            ASSERT_EQ(number(upper, lower, i), s32(product));
            // Where the whole sum fits in 32 bits, its low half comes out. Otherwise it is the low
            // half's limit, 0 below and 0xFFFF above.
            ASSERT_EQ(shifted[i], s32(with_sum) == with_sum ? s16(with_sum) : with_sum < 0 ? 0 : -1);
            ASSERT_EQ(saturated[i], dravik::clamp16((product + number(sum_high, sum_low, i)) >> 16));
            const s64 scaled = s64(number(high, low, i)) * u16(factor[i]) >> 16;
            ASSERT_EQ(fraction[i], dravik::clamp16(scaled >> 16));
            ASSERT_EQ(fraction_low[i], s16(scaled));
        }
    }
}

TEST(VectorUnit, ComparesAndSelects)
{
    using namespace rsp;
    VectorUnit unit;
    // Equal lanes count as less just where both flags are set, which is lane 0.
    unit.carry = {1, 1, 0, 0};
    unit.not_equal = {1, 0, 1, 0};
    unit.vlt(all(5), all(5));
    EXPECT_THAT(unit.vmrg(all(1), all(2)), ElementsAre(1, 2, 2, 2, 2, 2, 2, 2));
    EXPECT_EQ(unit.carry, all(0));
    EXPECT_EQ(unit.vmudh(all(-300), all(300)), all(-32768));
    // -300 * 300 = -90000, and -90000 / 65536 rounded down is -2.
    EXPECT_EQ(unit.vsar(VectorUnit::High), all(-2));
    EXPECT_EQ(unit.vand(all(0x0FF0), all(0x3C3C)), all(0x0C30));
    constexpr Vector v{0, 1, 2, 3, 4, 5, 6, 7};
    EXPECT_THAT(select(v, select_1q), ElementsAre(1, 1, 3, 3, 5, 5, 7, 7));
    EXPECT_THAT(select(v, select_2h), ElementsAre(2, 2, 2, 2, 6, 6, 6, 6));
}

TEST(VectorUnit, MovesBytesUpToTheEndOfALineAndAroundTheMemory)
{
    rsp::DataMemory memory;
    rsp::Vector v{0x0102, 0x0304, 0x0506, 0x0708, 0x090A, 0x0B0C, 0x0D0E, 0x0F10};
    memory.store_quad(v, 0x238);
    EXPECT_EQ(memory[0x23F], 8);
    EXPECT_EQ(memory[0x240], 0);
    // Addresses wrap at 0x1000: bytes 0xFFD to 0xFFF are followed by 0 to 4.
    memory.store_half(v, 4, 0xFFD);
    EXPECT_EQ(memory[0xFFF], 0x0B);
    EXPECT_EQ(memory[4], 0x10);
    memory.load_half(v, 0, 0x1FFD);
    EXPECT_THAT(v, ElementsAre(0x090A, 0x0B0C, 0x0D0E, 0x0F10, 0x090A, 0x0B0C, 0x0D0E, 0x0F10));
    // Five bytes, 4 to 8, lie between 0x23B and the end of the line. The vector keeps the rest, so
    // lane 2 is half new, 0x080E.
    memory.load_quad(v, 0x23B);
    EXPECT_THAT(v, ElementsAre(0x0405, 0x0607, 0x080E, 0x0F10, 0x090A, 0x0B0C, 0x0D0E, 0x0F10));
}

TEST_F(Tasks, TellTheirStepsToWhoAsks)
{
    // The sink captures nothing and can reach the lines because they are static. They outlive the
    // test, hence the clearing.
    static std::vector<std::string> lines;
    lines.clear();
    HiresOutput hires;
    TaskMixer mixer(OrvaneMode::Native, hires);
    orvane::SoundFrame& frame = new_frame();
    add_voice(frame).envelope[Right] = -1;
    frame.stopped_voices = 1;
    state->base_high[Left] = 0x10;
    frame.effects = effects;
    effects->tap_count = 1;
    effects->tap_gains[0] = -2;
    mixer.orvane_log_sink = [](const char* format, std::va_list values) {
        char line[1000];
        std::vsnprintf(line, sizeof line, format, values);
        lines.emplace_back(line);
    };
    mixer.run(task_of(1), true);

    using testing::HasSubstr;
    EXPECT_THAT(lines, ElementsAre("orvane_v1_task: *data=80100000, #SF=1", "base_vol voice_mask = 00000001",
                                   HasSubstr("BEFORE: base_vol = 00100000 "), HasSubstr("AFTER: base_vol = 000f8500 "),
                                   "Processing Voice #0", "Format: PCM16", "dma_cat: 80300000 00000000 0190 0000",
                                   HasSubstr("segbase=312\tu16_4e=0000\n\tpitch: frac0=0000 shift=1000\n\tend_point=4000 "),
                                   HasSubstr("last_sample = "), "SFX: 80201000, idx=0", HasSubstr("cbuffer: ptr="),
                                   HasSubstr("fir4: hgain="), HasSubstr("gains:  fffe"), HasSubstr("sfx_gains="),
                                   "interleave: 80204000"));
}

// Each of a voice's four taps may round the other way, and so may its gain.
TEST_F(Tasks, AreComparedNowAndThen)
{
    constexpr int voices = 3;
    for (u32 i = 0; i < 2048; ++i) recording[i] = s16(random()) / 4;
    HiresOutput hires;
    TaskMixer mixer(orvane_mode_named("compare"), hires);
    testing::internal::CaptureStderr();
    for (u32 task = 1; task <= 50; ++task) {
        orvane::SoundFrame& frame = new_frame();
        for (int i = 0; i < voices && task < 50; ++i) {
            const u16 pitch = u16(random() % 0x2000);
            const u32 position = random() % 0x100'0000;
            // 192 steps of 0x7F make 0x5F40, so the gain stays clear of the overflow in which the
            // two mixers differ widely.
            add_voice(frame, position, pitch).envelope_step[Right] = 0x7F'0000;
        }
        // This task is silent. What was there before must differ from silence, or else the zeros
        // wouldn't count as written.
        if (task == 50) std::fill_n(&*output, frame_samples, 0x00010001);
        mixer.run(task_of(1), true);
    }

    std::istringstream lines(testing::internal::GetCapturedStderr());
    std::string line;
    for (int run = 0; run < 8; ++run) {
        u32 first, last, size, difference;
        std::getline(lines, line);
        ASSERT_EQ(std::sscanf(line.c_str(), "[orvane cmp] task 25: %X..%X (%u bytes) differ, max |diff| %u", &first, &last,
                              &size, &difference),
                  4);
        EXPECT_EQ(size, last + 2 - first);
        EXPECT_LE(difference, 5u * voices);
    }
    std::getline(lines, line);
    EXPECT_THAT(line, testing::StartsWith("[orvane cmp] task 25: hle wrote 7"));
    std::getline(lines, line, '\0');
    EXPECT_EQ(line, "[orvane cmp] task 50: hle wrote 768 bytes, lle differs in 0 (0 of them left unwritten)\n");

    for (u32 i = 0; i < 2048; ++i) recording[i] = 1;  // rounded down to -1, and up to 1
    add_voice(new_frame());
    testing::internal::CaptureStderr();
    for (u32 task = 51; task <= 75; ++task) mixer.run(task_of(1), true);
    // 192 samples on the left and the voice's last one take two bytes each, 386 in all. The tasks
    // before left the same 1s, so the microcode's writing of them passes for none.
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                testing::EndsWith("task 75: hle wrote 386 bytes, lle differs in 386 (386 of them left unwritten)\n"));
}

// The sanitizers watch over the mixers' own memory.
TEST_F(Tasks, OfAnyContentStayInsideTheConsole)
{
    const Ptr<u32> beyond{guest::memory_start + TaskMemory::size};
    for (const OrvaneMode mode : {OrvaneMode::Default, OrvaneMode::Microcode}) {
        HiresOutput hires;
        TaskMixer mixer(mode, hires);
        for (u32 round = 0; round < 60; ++round) {
            const u32 mask = round % 3 == 0 ? 0xFFFFFFFF : round % 3 == 1 ? 0x01FF01FF : 0x3F0F3F0F;
            for (u32 i = 0; i < sizeof(orvane::SoundFrame) / 4; ++i) frames.as<u32>()[i] = u32(random()) & mask;
            for (u32 i = 0; i < sizeof(orvane::EffectSettings) / 4; ++i) effects.as<u32>()[i] = u32(random());
            // A voice that names an output ends the mix, so clearing it in the first ones lets
            // more voices play.
            for (u32 i = 0; i < round % 33; ++i) frames->voices[i].output = nullptr;
            for (u32 i = 0; i < 32; i += 2) frames->voices[i].adpcm_frames[0] = 0;
            // Round 0 is left out by the condition, so the divisor isn't zero.
            if (round % 5 != 0) effects->length %= round * round;
            frames->effects = effects;
            frames->state = Ptr<orvane::MixState>(round % 2 ? 0xFFFFFFFF : u32(random()));
            mixer.run(task_of(round == 0 ? 0xFFFFFFFF : 1), true);
        }
    }
    EXPECT_TRUE(std::all_of(&*beyond, &beyond[0x10000], [](u32 word) { return word == 0; }));

    output[0] = 1;
    new_frame();
    orvane_v1_task(guest::memory, task_of(0));
    EXPECT_EQ(output[0], 1u) << "no sound frames, no work";
}
