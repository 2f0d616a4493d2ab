#include "tests/game/sound/library/studio.h"

#include "game/sound/library/voices/macro_commands.h"
#include "game/sound/library/voices/voices.h"
#include "guest/exports.h"

using synth::Voice;

constexpr f64 tick_seconds = 2.0 * orvane::frame_samples / rig::rate;
constexpr Operand result{0, Operand::first_shared};

// The first macro has the id 1 and is started with key 60; a tone is sample 1, and table 1 a curve that turns volumes round.
static s32 start(std::vector<Macro> macros, u8 volume = 127)
{
    Bank bank;
    bank.add_sample(tone());
    std::array<u8, 128> curve;
    for (u8 i = 0; i < curve.size(); ++i) curve[i] = 127 - i;
    bank.add_curve(curve);
    for (Macro& macro : macros) {
        macro.push_back(Wait{});
        bank.add_macro(macro);
    }
    start_with(bank, 1);
    return start_effect(0, volume);
}

static const Voice& voice_of(s32 sound) { return *std::ranges::find(synth::voices(), sound, &Voice::handle); }

// The steps are given as the cartridge has them, to hold the records of commands.h to their bits.
SOUND_TEST(CommandsFindTheirOperands)
{
    const auto key = [](const Voice& voice) { return 100 * voice.key + voice.cents; };
    const auto volume = [](const Voice& voice) { return voice.volume.level >> 16; };
    const auto pan = [](const Voice& voice) { return voice.pan.level; };
    const auto age = [](const Voice& voice) { return voice.age >> 15; };
    const auto step = [](const Voice& voice) { return s32(voice.place.step); };
    const auto depth = [](const Voice& voice) { return voice.vibrato.phase ? -voice.vibrato_depth : voice.vibrato_depth; };
    const auto variable = [](const Voice& voice) { return s32(voice.variables[3]); };
    const struct {
        std::vector<u32> words;
        s32 (*measure)(const Voice&);
        s32 expected;
    } cases[] = {
        {{0x00F6C519, 0}, key, 6890},
        {{0x00007819, 0, 0x00051418, 0}, key, 12705},
        {{0x00007819, 0, 0x0100FB18, 0}, key, 5500},
        {{0x0000021A, 0}, key, 6200},
        {{0x30073017, 0}, key, 4807},
        {{0x00000110, 0, 0x00AC441F, 0}, key, 7200},
        {{0x00000110, 0, 0x003A981F, 0}, key, 5334},
        {{0x00000110, 0, 0x0000001F, 0}, key, 6000},
        {{0x0003400D, 0}, volume, 53},
        {{0x0000400D, 0, 0x0000800D, 0x0101}, volume, 27},
        {{0x0000400F, 0x00640100}, [](const Voice& voice) { return voice.volume.step; }, -(50 << 16) / 100},
        {{0x00008014, 0x01800000}, [](const Voice& voice) { return voice.volume.step; }, (100 << 16) / 500},
        {{0x00004819, 0, 0x403C7F0B, 0}, pan, 0x4BE800},
        {{0x03E8640E, 0xCE}, [](const Voice& voice) { return voice.pan.target + voice.pan.step; }, (50 << 16) - 3276},
        {{0x03E80031, 0, 0xFF9C0030, 0}, age, 900},
        {{0x00640039, 0x0100}, age, 300},
        {{0x03E80031, 0, 0x38, 500}, [](const Voice& voice) { return s32(voice.age_speed); }, 256},
        {{0x00001036, 0, 0x00FA0037, 0}, [](const Voice& voice) { return s32(voice.priority); }, 255},
        {{0x000C0133, 0}, [](const Voice& voice) { return 100 * voice.bend_up + voice.bend_down; }, 112},
        {{0x00054034, 0}, [](const Voice& voice) { return 100 * voice.send_scale + voice.send_add; }, 6405},
        {{0x0032011C, 0x00640100}, depth, 384},
        {{0x0000FE1C, 0x00640100}, depth, -512},
        {{0x00CE011C, 0x00640100}, depth, 384},
        {{0xFF00031E, 0}, [](const Voice& voice) { return voice.sweeps[1].step + voice.sweeps[1].period; }, 3 - (47 << 16)},
        {{0x00320740, 0, 0xFFF60740, 1}, [](const Voice& voice) { return voice.parameter(ToVolume); }, 8128 - 1588},
        {{0x00C88041, 0, 0x80800165, 14192}, [](const Voice& voice) { return voice.parameter(ToPan); }, 16383},
        {{0x00640142, 0, 0x00640A42, 2}, [](const Voice& voice) { return voice.parameter(ToPitchBend); }, 8192},
        {{0x00640150, 0}, [](const Voice& voice) { return s32(voice.oscillators[1].period); }, 25600},
        {{0x00010065, 300, 0x00030062, 0x010001}, variable, 32767},
        {{0x00010065, 0xFFF9, 0x00020065, 2, 0x00030063, 0x020001}, variable, -3},
        {{0x00010065, 5, 0x00030063, 0x020001}, variable, 0},
        {{0x00C8F232, 0, 0x00030064, 0xFFFE12}, variable, 198},
        {{0x01030061, 0x0A0107}, variable, 16256 - 8192},
        {{0x00010065, 4, 0x00000071, 0x00090001}, step, 9},
        {{0x00010065, 4, 0x00000070, 0x00090101}, step, 9},
        {{0x00013C02, 7}, step, 7},
        {{0x00013D02, 7}, step, 0},
        {{0x00016403, 7}, step, 7},
        {{0x0001010A, 7}, step, 0},
        {{0x00010093, 7}, step, 7},
        {{0x00630013, 7}, step, 0},
    };
    for (const auto& [words, measure, expected] : cases) {
        const s32 sound = start({{}}, 100);
        listen(0.05);
        Voice& voice = const_cast<Voice&>(voice_of(sound));
        voice.place.step = 0;
        for (std::size_t i = 0; i < words.size(); i += 2) synth::execute_step(voice, {words[i], words[i + 1]});
        EXPECT_EQ(measure(voice), expected) << std::hex << words.end()[-2];
    }
}

SOUND_TEST(MacrosLoopCallAndJump)
{
    const AddNumber count{result, result, 1};
    const struct {
        std::vector<Macro> macros;
        s16 before_release, after_release;
        bool goes_on = true;
    } cases[] = {
        {{{count, Loop{.repeats = 3}}}, 4, 4},
        {{{count, Loop{.repeats = 0}}}, 1, 1},
        {{{count, Loop{.random = 1}}}, 1, 1},
        {{{SetVariable{.result = result, .number = 1}, Loop{.until_release = 1, .repeats = endless}, count}}, 1, 2},
        {{{count, Loop{.until_sample_end = 1, .repeats = endless}}}, 1, 1},
        {{{Call{.macro = 2, .step = 1}, count}, {count, count, Return{}}}, 2, 2},
        {{{Call{.macro = 2}, count}, {count, Return{0}}}, 1, 1, false},
        {{{Call{.macro = 9}, count}}, 0, 0, false},
        {{{SetReleaseJump{.macro = 2}, SetReleaseJump{.macro = 9}}, {count}}, 0, 1},
        {{{SetReleaseJump{.macro = 2}, ClearReleaseJump{}}, {count}}, 0, 0},
        {{{Wait{.until_sample_end = 1}, count, Wait{.until_release = 1}, count}}, 1, 2},
        {{{StartChild{.macro = 2}, End{}}, {Wait{.until_release = 1}, count}}, 0, 1},
        {{{StartChild{3, 2}, StartChild{4, 2}, KeyOffChild{3, 2}}, {Wait{.until_release = 1}, count}}, 1, 2},
        // Below its parent's key a child is found only by an odd number: sounds were made by ear with the others going on.
        {{{StartChild{-5, 2}, KeyOffChild{-5, 2}}, {Wait{.until_release = 1}, count}}, 0, 1},
        {{{StartChild{-5, 3}, KeyOffChild{-5, 3}}, {}, {Wait{.until_release = 1}, count}}, 1, 1},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(&expected - cases);
        const s32 sound = start(expected.macros);
        listen(0.15);
        EXPECT_EQ(sound_get_macro_var(16), expected.before_release);
        sound_key_off(sound);
        listen(0.15);
        EXPECT_EQ(sound_get_macro_var(0), expected.after_release);
        EXPECT_EQ(sound_check_handle(sound) == sound, expected.goes_on);
    }
}

// Each wait costs a tick more than its time, but waits in the song's ticks make up for that.
SOUND_TEST(OnlyWaitsInTicksKeepTheirRhythm)
{
    for (const auto& [time, rounds] : {std::pair{ticks(beat / 5), 30.0}, {milliseconds(100), 3 / (6 * tick_seconds)}}) {
        start({{Wait{.time = time}, AddNumber{result, result, 1}, Loop{.repeats = endless}}});
        listen(3.05);
        EXPECT_NEAR(sound_get_macro_var(0), rounds, 0.9);
    }
    start({{AddNumber{result, result, 1}, Loop{.repeats = endless}}});
    listen(1);
    EXPECT_NEAR(sound_get_macro_var(0), 16 / tick_seconds, 16) << "a tick has 32 steps";
}

SOUND_TEST(PitchSwingsSweepsAndGlides)
{
    const StartSample play{.sample = 1};
    const struct {
        Macro macro;
        f64 early, late;  // keys after a half and one and a half seconds
    } cases[] = {
        {{play, Vibrato{.semitones = 2, .period = milliseconds(2000)}}, 62, 58},
        {{play, Vibrato{.semitones = 2, .by_modulation = 1, .period = milliseconds(2000)}}, 60, 60},
        {{play, Vibrato{.semitones = 2, .period = ticks(0)}}, 60, 60},
        {{play, SetOscillator{0, 2000}, Connect<ToPitchBend>{FirstOscillator}, SetBendRange{1, 5}}, 61, 55},
        {{play, PitchSweep<0>{.period = 200, .speed = 108}}, 62.3, 66.1},
        {{play, SetKey{.key = 70}, Portamento{.mode = 1, .time = milliseconds(2000)}}, 62.5, 67.5},
        {{play, SetKey{.key = 64}, Portamento{.mode = 1, .time = milliseconds(400)}, Wait{.time = milliseconds(700)},
          SetKey{.key = 70}, Portamento{.mode = 1, .time = milliseconds(200)}},
         64,
         70},
    };
    for (const auto& [macro, early, late] : cases) {
        start({macro});
        const Wave wave = listen(1.7).left;
        const auto key_at = [&](f64 time) {
            return 60 + 12 * std::log2(frequency(part(wave, time + 0.02, time + 0.08)) / tone_frequency);
        };
        EXPECT_NEAR(key_at(0.5), early, 0.15);
        EXPECT_NEAR(key_at(1.5), late, 0.15);
    }
}

SOUND_TEST(NoteBentBelowTheLowestKeyIsVeryDeep)
{
    const s32 sound = start({{SetKey{.key = 1}, StartSample{.sample = 1}}});
    sound_set_pitch_bend(sound, 0);
    EXPECT_LT(frequency(listen_settled(1).left), frequency_of(0));
}

SOUND_TEST(ModulationAndReverbReachTheVoice)
{
    const s32 sound = start({{}});
    for (const auto& [name, value] : {std::pair{"sound_set_modulation", 12345}, {"sound_set_reverb_send", 200}}) {
        cpu->r[reg::a0] = sound;
        cpu->r[reg::a1] = value;
        zarn::overlays::get_base_export(name)(memory, cpu);
        EXPECT_EQ(cpu->r[reg::v0], 0u) << name;
    }
    listen(0.05);
    EXPECT_EQ(voice_of(sound).parameter(ToModulation), 12345);
    EXPECT_EQ(voice_of(sound).parameter(ToReverb), 72 << 7);
}

SOUND_TEST(ModsPlayAHardwareVoiceByAddress)
{
    start({{}});
    constexpr u32 voice = 7, info = free_memory + 0x80000;
    const auto call = []<class... Words>(u32 address, Words... words) {
        return std::bit_cast<Ptr<s32(Words...)>>(address)(words...);
    };
    constexpr u32 lookup_sample = 0x80016CF0, setup_sample = 0x800146B4, set_pitch = 0x80014A0C, set_levels = 0x80014A74,
                  trigger = 0x800149BC, release = 0x80014B3C, is_active = 0x8001467C;
    ASSERT_EQ(call(lookup_sample, 1, info), 0);
    call(setup_sample, voice, info, 1);
    call(set_pitch, voice, 0x11800);
    call(set_levels, voice, 127 << 16, 127 << 16, 0, 0);
    call(trigger, voice);
    synth::voices()[voice].is_reserved = true;  // as a stream's, which no tick touches
    const auto [left, right] = listen_settled();
    EXPECT_NEAR(frequency(right), 1.5 * tone_frequency, 1);
    EXPECT_LT(loudness(left), 0.1 * loudness(right));
    call(release, voice);
    listen(latency);
    EXPECT_EQ(call(is_active, voice), 0);
}

SOUND_TEST(ModsStartNotesByAddress)
{
    start({{Wait{}, StartSample{.sample = 1}}});
    const auto start_note_voices = std::bit_cast<Ptr<s32(u32, u8, u8, u8, u8, u8, u16, u8, u8, s16)>>(0x8001A270u);
    const s32 sound = start_note_voices(0x000140FF, 67, 127, 0, 255, 255, 1, 255, 31, 300);
    EXPECT_EQ(sound_set_pan(sound, 127), 0) << "without a channel it has no controllers";
    EXPECT_NEAR(frequency(listen_settled().left), frequency_of(67), 1);
    EXPECT_EQ(voice_of(sound).priority, 255);
}

SOUND_TEST(ChildTakesOverTheControlsOfItsEffect)
{
    const s32 sound = start({{Wait{.time = milliseconds(50)}, StartChild{7, 2}, End{}}, {StartSample{.sample = 1}}});
    sound_set_pan(sound, 127);
    sound_set_pitch_factor(sound, 4096);
    listen(0.1);
    const auto [left, right] = listen_settled();
    EXPECT_NEAR(frequency(right), frequency_of(55), 1);
    EXPECT_LT(loudness(left), loudness(right) / 20);
}
