// Steps of the library that need nothing but numbers or memory of the caller's own, called with registers as mods call them.

#include "tests/game/sound/library/studio.h"

#include "game/sound/library/data/search.h"
#include "game/sound/library/places/emitters.h"
#include "game/sound/library/songs/song_player.h"
#include "game/sound/library/speech/speech.h"
#include "game/sound/library/speech/streams.h"
#include "game/sound/library/voices/hardware_routines.h"
#include "guest/exports.h"

#include <numbers>

// Reached only by its address.
namespace game {

extern Routine<StreamFill> speech_stream_fill;

}

using synth::clamp_to_127, synth::clamp_to_16383, synth::compute_voice_gains, synth::find_song_slot,
    synth::hw_voice_clear_active, synth::hw_voice_is_active, synth::hw_voice_key_on, synth::layer_entry_compare,
    synth::set_channel_program, synth::set_song_tempo_rate, synth::sfx_entry_compare, synth::sound_bsearch,
    synth::trunc_double_unsigned;

// Argument types are deduced, so the literal decides how a value is passed: 255u goes as a u32,
// 2.9 as an f64.
template <class Result, class... Arguments> static Result ask(const RoutineBase& routine, Arguments... arguments)
{
    return call<Result, Arguments...>(routine, arguments...);
}

SOUND_TEST(NumbersAreConvertedAsTheConsoleDoes)
{
    // 200 tells clamping from masking, which would leave 72. 0xFFFFFFFF must count as a large
    // unsigned number, not as -1.
    const struct {
        const RoutineBase& routine;
        u32 value, expected;
    } cases[] = {
        {output_mode_from_flags, 0, 1},       {output_mode_from_flags, 0x80000, 0}, {output_mode_from_flags, 0x90000, 2},
        {output_mode_from_flags, 0x60000, 3}, {clamp_to_127, 0x17F, 127},           {clamp_to_127, 200, 127},
        {clamp_to_16383, 16382, 16382},       {clamp_to_16383, 0xFFFFFFFF, 16383},
    };
    for (const auto& [routine, value, expected] : cases) EXPECT_EQ(ask<u32>(routine, value), expected) << value;
    // Fractions are cut towards zero. 3e9 would fit in 32 unsigned bits, but beyond the signed
    // range the result is the largest u32.
    for (const auto& [value, expected] : {std::pair{2.9, 2.0}, {-0.5, 0.0}, {-1.0, 4294967295.0}, {3e9, 4294967295.0}})
        EXPECT_EQ(ask<f64>(trunc_double_unsigned, value), expected);
}

SOUND_TEST(GainsFollowTheCurves)
{
    rig::start(Bank().files());
    const Local<s16> gains(4);
    const auto gains_of = [&](s32 volume, s32 pan, s32 span, s32 send) {
        // Levels and positions are passed with 16 fraction bits. The first pointer is for gains[1]
        // and the second for gains[0]; exchanging them would turn the sides around.
        ask<void>(compute_voice_gains, gains + 1, gains + 0, volume << 16, pan << 16, span << 16, gains + 2, send << 16,
                  gains + 3);
        return std::array<s16, 4>{gains[0], gains[1], gains[2], gains[3]};
    };
    const auto full = gains_of(127, 0, 0, 127);
    EXPECT_GT(full[0], 20000);
    EXPECT_EQ(full[1], 0);
    EXPECT_EQ(full[2], 0);
    EXPECT_GT(full[3], 0);
    EXPECT_EQ(gains_of(127, 127, 127, 0)[3], 0);
    // The middle of 0 to 127 is 63.5, so at 64 the two sides are close but need not be equal.
    EXPECT_NEAR(gains_of(127, 64, 0, 0)[0], gains_of(127, 64, 0, 0)[1], 200);
}

SOUND_TEST(AModFindsItsRecordsById)
{
    constexpr u32 size = 12, table_size = 5;
    const Local<u32> table(size / 4 * table_size), key(2);
    // Ids sit in the upper halves of a record's first two words: 1, 4, 7, 10, 13 and 0, 1, 4, 9,
    // 16. Both columns rise, as a binary search needs, and 4 is in record 1 by the first but
    // record 2 by the second, so a mixed-up comparison shows.
    for (u32 i = 0; i < table_size; ++i) table[size / 4 * i] = (3 * i + 1) << 16, table[size / 4 * i + 1] = (i * i) << 16;
    const auto find = [&](u32 id, u32 count, const RoutineBase& compare) {
        // Both words get the id, so the key suits either comparison, whichever word it reads.
        key[0] = key[1] = id << 16;
        const u32 record = ask<u32>(sound_bsearch, key.address, table.address, count, size, compare.address);
        return record ? s32(record - table.address) / s32(size) : -1;
    };
    for (u32 i = 0; i < table_size; ++i) {
        EXPECT_EQ(find(3 * i + 1, table_size, sfx_entry_compare), i);
        EXPECT_EQ(find(i * i, table_size, layer_entry_compare), i);
    }
    // These fall before the first id, between 4 and 7, and after 13. The last check asks for an id
    // that exists, but in a table of no records.
    for (const u32 missing : {0u, 5u, 14u}) EXPECT_EQ(find(missing, table_size, sfx_entry_compare), -1);
    EXPECT_EQ(find(1, 0, sfx_entry_compare), -1);
}

// The step waits for a beat, and then the sound is over.
SOUND_TEST(AModSetsThePaceOfEffects)
{
    Bank bank;
    const u16 macro = bank.add_macro({Wait{.time = ticks(384)}, End{}});
    start_with(bank, macro);
    // 384 ticks are one beat: half a second at 120 beats a minute, a quarter at 240. A tempo of 0
    // has to act like 120.
    for (const auto& [tempo, seconds] : {std::pair{120u, 0.5}, {240u, 0.25}, {0u, 0.5}}) {
        ask<void>(set_song_tempo_rate, tempo, 255u);
        const s32 sound = start_effect();
        f64 time = 0;
        // The limit of one second makes a sound that never ends fail the test instead of hanging
        // it. Time is counted in retraces, so 0.05 allows for three of them.
        for (; sound_check_handle(sound) != no_handle && time < 1; time += 1 / 60.0) rig::retrace();
        EXPECT_NEAR(time, seconds, 0.05) << tempo;
    }
}

SOUND_TEST(AModGivesASongAnotherInstrument)
{
    Bank bank;
    const u16 macro = bank.add_macro(one_shot(bank.add_sample(tone())));
    const u16 fifth_up = bank.add_layers({{.macro = macro, .transpose = 7}});
    bank.add_songs(rig::song_group, {.programs = {{0, {.object = macro}}, {5, {.object = fifth_up}}}, .songs = {{0, {}}}});
    rig::start(bank.files());
    // The note begins half a beat in, which leaves time to change the instrument before it sounds.
    const Ptr<void> data = rig::in_memory(song_file({.tracks = {{3, {{0, Pattern().note(beat / 2, 60, 20 * beat)}}}}}));
    start_group_song(rig::song_group, 0, data, nullptr);
    // The same song is started twice so that the second lands in slot 1; slot 0 alone could not be
    // told from a default answer.
    const s32 song = start_group_song(rig::song_group, 0, data, nullptr);
    EXPECT_EQ(ask<s32>(find_song_slot, song), 1);
    EXPECT_EQ(ask<s32>(find_song_slot, song | deferred_song), deferred_song | 1);
    EXPECT_EQ(ask<s32>(find_song_slot, 99), -1);
    song_stop(0);
    // Program 5 raises note 60 by 7 to 67. Program 6 is not in the group, and asking for it must
    // leave 5 in place.
    for (const u32 number : {5u, 6u}) ask<void>(set_channel_program, song, number, 3u);
    listen(0.3);
    EXPECT_NEAR(frequency(listen_settled().left), frequency_of(67), 1);
}

// What a clip is read by can be replaced. Nothing of this one lies on the cartridge.
SOUND_TEST(AModBringsTheDataOfSpeech)
{
    rig::start(Bank().files());
    speech_stream_init(0);
    const Local<u32> bank(2);
    bank[0] = 1;
    ASSERT_TRUE(speech_set_bank(bank.address, 0x100));
    // Static because a lambda without captures, as used here, can't reach a local variable. It is
    // therefore reset by hand on each run.
    static u32 read;
    read = 0;
    speech_dma_request.instead = [](u8*, zarn_context* cpu) {
        // Keeps the highest cartridge address asked for. Only while that is still the clip's
        // beginning do the words in the ring get values; later blocks are all zeros.
        read = std::max(read, u32(cpu->r[reg::a0]));
        const Ptr<u32> ring(u32(cpu->r[reg::a1]));
        for (u32 i = 0; i < cpu->r[reg::a2] / 4; ++i) ring[i] = 0;
        if (read == 0xB0000100) ring[1] = 20 << 16, ring[2] = 600;
        try_send(*Ptr<MessageQueue>(u32(cpu->r[reg::a3])), nullptr);
    };
    const s32 id = speech_start(0, 0, 100, 127, 0, 0, 0);
    listen(0.5);
    f32 duration = 0;
    speech_get_time(id, duration);
    // The replacement belongs to the routine, not to this test, and would otherwise stay for the
    // tests that follow.
    speech_dma_request.instead = nullptr;
    // One block further than the beginning: the stream went on to its second 2048 bytes and asked
    // for nothing beyond.
    EXPECT_EQ(read, 0xB0000100 + 2048);
    EXPECT_NEAR(duration, 0.1, 0.1);
    EXPECT_EQ(ask<s32>(speech_find_channel, id), 0);
    ask<void>(speech_channel_stop, 0u);
    // The channel is looked up again only after some frames have run, so the stop has time to take
    // effect.
    listen(0.2);
    EXPECT_EQ(ask<s32>(speech_find_channel, id), -1);
    speech_stream_exit();
}

// At half the output's rate, each sample at the end of the ring is mixed with those at its start.
SOUND_TEST(AStreamGoesRoundWithoutAClick)
{
    constexpr u32 length = 480, period = 40;
    rig::start(Bank().files());
    const Local<s16> ring(sound_stream_buffer_size(length) / sizeof(s16));
    // 480 samples hold exactly 12 periods of 40, so the wave itself joins end to start smoothly.
    // Any impurity comes from how the ring is read.
    for (u32 i = 0; i < length; ++i) ring[i] = s16(8000 * std::sin(2 * std::numbers::pi * i / period));
    sound_stream_start(100, ring, length, rig::rate / 2, 127, 64, 0, 0, speech_stream_fill, 0);
    EXPECT_LT(impurity(listen_settled(0.3).left), 0.01);
}

SOUND_TEST(AModStartsAVoiceFromItsBeginning)
{
    Bank bank;
    const u16 macro = bank.add_macro({StartSample{.sample = bank.add_sample(tone(20, 0))}, Wait{}});
    start_with(bank, macro);
    start_effect();
    EXPECT_EQ(onsets(listen(0.3).left).size(), 1u);
    // No retrace runs between these calls and their checks, so both routines must change the
    // voice's state at once.
    ask<void>(hw_voice_key_on, 0u);
    EXPECT_TRUE(ask<u32>(hw_voice_is_active, 0u));
    ask<void>(hw_voice_clear_active, 0u);
    EXPECT_FALSE(ask<u32>(hw_voice_is_active, 0u));
}

SOUND_TEST(AModSilencesTheMusicAlone)
{
    Bank bank;
    const u16 macro = bank.add_macro(one_shot(bank.add_sample(tone())));
    start_with(bank, macro);
    const s32 effect = start_effect();
    // The song plays 67 while the effect plays 60, so the two can be told apart by frequency in
    // one recording.
    start_group_song(rig::song_group, 0, rig::in_memory(song_file({.tracks = {{0, {{0, Pattern().note(0, 67, 20 * beat)}}}}})),
                     nullptr);
    listen(0.1);
    cpu->r[reg::a0] = 1;
    zarn::overlays::get_base_export("stop_all_voices")(memory, cpu);
    // The handle must survive as well as the sound: the effect is neither stopped nor started
    // anew.
    EXPECT_EQ(sound_check_handle(effect), effect);
    const Wave wave = listen_settled().left;
    EXPECT_LT(strength(wave, frequency_of(67)), strength(wave, frequency_of(60)) / 20);

    *Ptr<u8>(0x8004BE94) = 1;
    // While the byte is set, an effect gets no handle. Clearing it and trying again shows that the
    // byte was the reason, and not a lack of voices.
    EXPECT_EQ(start_effect(), no_handle);
    *Ptr<u8>(0x8004BE94) = 0;
    EXPECT_NE(start_effect(), no_handle);
}
