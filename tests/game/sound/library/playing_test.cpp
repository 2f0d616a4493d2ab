// From the cartridge's data to the output: samples, voices, and the library's life.

#include "tests/game/sound/library/studio.h"

#include "game/sound/library/data/effect_lists.h"
#include "game/sound/library/data/objects.h"
#include "game/sound/library/data/registry.h"
#include "game/sound/library/data/sample_cache.h"
#include "game/sound/library/data/samples.h"
#include "game/sound/library/data/transfers.h"
#include "game/sound/library/output/echo.h"
#include "game/sound/library/output/output.h"

#include <numbers>
#include <random>

using cartridge::File;

// Written word by word, so that the library and the writers can't be wrong together.
SOUND_TEST(PlaysDataAsTheCartridgeHasIt)
{
    Bank::Files files;
    for (int i = 0; i < 560; ++i)
        files.samples.add<s16>(i < 508 ? std::lround(16000 * std::sin(std::numbers::pi * i / 25)) : 0);
    for (int i = 0; i < 4000; ++i)
        files.samples.add<s16>(16000 * std::exp(-i / 1500.0) * std::sin(std::numbers::pi * i / 12.5));
    files.sample_directory.add<u32>(0x10000, 0, 0, 0x3C005622, 508, 0, 500, 0x20000, 1120, 0, 0x3C005622, 4000, 0, 0,
                                    0xFFFF0000);
    files.objects.add<u32>(0x10, 0x60, 0x60, 0x60, 0x28, 0x10000, 0x110, 0, 0x104, 0xFFFF0000, 0x12, 0, 0, 0)
        .add<u32>(0x28, 0x20000, 0x210, 0, 0x01000104, 0xFFFF0000, 0x12, 0, 0, 0, -1);
    files.groups.add<u32>(0x48, 0x10001, 0x20, 0x26, 0x2C, 0x2C, 0x2C, 0x30, 0, 0)
        .add<u16>(1, 2, -1, 1, 2, -1, -1, 0, 1, 0, 41, 2, 0xFF40, 0x7F40, 0x3C00, 0)
        .add<u32>(0xC8, 0x20000, 0x20, 0x20, 0x24, 0x24, 0x24, 0x28, 0x30, 0x38, 0x1FFFF, 0xFFFF0000)
        .add<u32>(0x000140FF, 0, 0, 0xFFFF0000, 0x60000);
    for (int channel = 0; channel < 16; ++channel) files.groups.add<u32>(0x007F4000, 0);
    files.groups.add<u32>(0xFFFF0000, -1);
    File song;
    song.add<u32>(0x18, 0x158, 0x118, 0, 120, 0, 0x17C).align(0x158).add<u32>(0x15C, 0, 0, 0);
    song.add<u16>(0, 0x3C64, 0x180, 0x300, 0x4864, 0x180, 0, 0xFFFF, 0, 0)
        .add<u32>(0, 0xFFFF0000, 0, 0x600, 0xFFFF0000, 0xFFFE0000);
    rig::start(files, 32, 16);

    const s32 effect = start_effect(41);
    EXPECT_NEAR(frequency(listen_settled(0.05).left), 882, 3);
    listen(0.3);
    EXPECT_EQ(sound_check_handle(effect), no_handle);

    EXPECT_EQ(start_group_song(rig::song_group, 6, rig::in_memory(song), nullptr), 0);
    const auto [left, right] = listen(2.3);
    const std::vector starts = onsets(left);
    ASSERT_EQ(starts.size(), 3u);
    EXPECT_NEAR(starts[1] - starts[0], 0.993, 0.002);
    EXPECT_NEAR(starts[2] - starts[0], 2.003, 0.002);
    EXPECT_NEAR(frequency(part(left, 0.2, 0.5)), 441, 0.2);
    EXPECT_NEAR(frequency(part(left, 1.2, 1.5)), 882, 0.4);
    EXPECT_NEAR(32768 * loudness(part(left, 0.2, 0.5)), 8500, 100);
    EXPECT_EQ(left, right);
}

// The loops are shorter than a sound frame, about as long, and over several blocks of the cache.
SOUND_TEST(LoopsAreInTuneAndWithoutClicks)
{
    for (const bool compressed : {false, true})
        for (const auto& [periods, looped] : {std::pair{1u, 1u}, {3u, 2u}, {7u, 7u}, {11u, 9u}, {130u, 111u}})
            for (const u8 key : std::array<u8, 4>{48, 59, 67, 72}) {
                SCOPED_TRACE(testing::Message() << compressed << ' ' << periods << ' ' << +key);
                Bank bank;
                Sample sample = tone(periods, looped);
                sample.compressed = compressed;
                const u16 macro = bank.add_macro(one_shot(bank.add_sample(sample), {SetKey{.key = key}}));
                start_with(bank, macro);
                start_effect();
                const Wave wave = listen_settled(0.7).left;
                EXPECT_NEAR(frequency(wave) / frequency_of(key), 1, 0.001);
                EXPECT_LT(impurity(wave), 0.015);
            }
}

SOUND_TEST(ReleasedLoopPlaysItsTailAndEnds)
{
    Sample sample = tone();
    for (int i = 0; i < 6000; ++i) sample.values.push_back(s16(8000 * std::sin(std::numbers::pi * i / 10)));
    Bank bank;
    const u16 macro = bank.add_macro(one_shot(bank.add_sample(sample), {SetEnvelope{bank.add_envelope({.release_ms = 9000})}}));
    start_with(bank, macro);
    const s32 sound = start_effect();
    EXPECT_NEAR(frequency(listen_settled(0.5).left), tone_frequency, 1);
    sound_key_off(sound);
    EXPECT_NEAR(frequency(listen_settled(0.15).left), 1102.5, 2);
    listen(0.2);
    EXPECT_TRUE(sound_all_voices_idle());
    EXPECT_EQ(sound_key_off(sound), no_handle);
}

SOUND_TEST(EnvelopeRisesFallsHoldsAndDies)
{
    Bank bank;
    const u16 envelope = bank.add_envelope({.attack_ms = 400, .decay_ms = 400, .sustain = 1024, .release_ms = 400});
    const u16 macro = bank.add_macro(one_shot(bank.add_sample(tone()), {SetEnvelope{envelope}}));
    start_with(bank, macro);
    const s32 sound = start_effect(0, 127, 0);
    const Wave held = listen(1.2).left;
    sound_key_off(sound);
    const Wave released = listen(0.7).left;

    const auto level = [](const Wave& wave, f64 time) {
        return loudness(part(wave, time + 0.05, time + 0.07)) / tone_amplitude;
    };
    for (const auto& [time, expected] : {std::pair{0.2, 0.5}, {0.4, 1.0}, {0.6, 0.625}, {1.0, 0.25}})
        EXPECT_NEAR(level(held, time), expected, 0.06) << time;
    EXPECT_NEAR(level(released, 0.2), 0.125, 0.03);
    EXPECT_EQ(level(released, 0.5), 0);
}

SOUND_TEST(StopNeverMakesASoundLonger)
{
    Bank bank;
    const u16 macro =
        bank.add_macro({StartSample{.sample = bank.add_sample(tone())}, Wait{.time = milliseconds(50)}, StopSample{}, Wait{}});
    constexpr u32 never = 20;
    const auto length_when_stopped = [&](u32 retrace) {
        start_with(bank, macro);
        rig::state.retraces = 0;
        const Wave& wave = (rig::state.heard = {})[0];
        start_effect();
        for (u32 i = 0; i < never; ++i) {
            if (i == retrace) sound_stop_all();
            rig::retrace();
        }
        return wave.rend() - std::find_if(wave.rbegin(), wave.rend(), [](f64 value) { return value != 0; });
    };
    const auto full_length = length_when_stopped(never);
    for (u32 retrace = 0; retrace < never; ++retrace) EXPECT_LE(length_when_stopped(retrace), full_length) << retrace;
}

SOUND_TEST(SoundsFollowTheirControls)
{
    Bank bank;
    const u16 macro = bank.add_macro(one_shot(bank.add_sample(tone())));
    start_with(bank, macro);
    sound_set_fx_group(0, 32);  // there is none of this number
    const s32 sound = start_effect();
    const f64 full = loudness(listen_settled().left) * std::numbers::sqrt2;
    EXPECT_NEAR(sound_get_volume(sound) / 256.0, 127 * std::pow(127.0 / 128, 4), 0.1);

    for (const auto& [pan, left_share] : {std::pair{0, 1.0}, {64, 0.707}, {127, 0.0}}) {
        sound_set_pan(sound, pan);
        const auto [left, right] = listen_settled();
        EXPECT_NEAR(loudness(left) / full, left_share, 0.02);
        EXPECT_NEAR(std::hypot(loudness(left), loudness(right)) / full, 1, 0.01);
    }
    sound_set_mono_output(1);
    EXPECT_NEAR(loudness(listen_settled().left) / full, 0.707, 0.01);
    sound_set_mono_output(0);

    sound_set_pan(sound, 0);
    sound_set_volume(sound, 64);
    sound_fade_group_second(64, 0, AllEffectGroups);
    sound_fade_groups_21_22(0, 0, 1, 0);
    EXPECT_NEAR(loudness(listen_settled().left) / full, 0.254, 0.01);
    sound_fade_groups_21_22(0, 1000, 0, 1);
    EXPECT_NEAR(loudness(part(listen(0.7).left, 0.56, 0.6)) / full, 0.127, 0.015);
    sound_fade_groups_21_22(127, 0, 0, 1);
    sound_set_volume(sound, 127);

    sound_set_pitch_bend(sound, 0);
    sound_set_pitch_factor(sound, 12288);
    EXPECT_NEAR(frequency(listen_settled().left), 1.5 * frequency_of(58), 1);

    sound_set_span(sound, 127);
    const auto [left, right] = listen_settled();
    Wave both(left.size());
    std::ranges::transform(left, right, both.begin(), std::plus());
    EXPECT_LT(loudness(both), loudness(right) / 20) << "the rear has the two sides against each other";

    sound_set_hold(sound, 127);
    listen(0.05);
    sound_key_off(sound);
    listen(0.2);
    EXPECT_EQ(sound_set_hold(sound, 0), 0);
    listen(0.2);
    EXPECT_EQ(sound_check_handle(sound), no_handle);
}

SOUND_TEST(KeymapsAndLayersChooseAndShiftTheirSounds)
{
    Bank bank;
    const u16 macro = bank.add_macro(one_shot(bank.add_sample(tone())));
    const u16 layers = bank.add_layers({{.macro = macro, .pan = 0},
                                        {.macro = macro, .transpose = 7, .volume = 64, .pan = 127},
                                        {.macro = macro, .lowest_key = 61}});
    Keymap keymap;
    keymap[10] = {.object = layers, .transpose = 50};
    const u16 mapped = bank.add_keymap(keymap);
    bank.add_effects(rig::effect_group, {{0, {.object = mapped, .key = 10}}, {1, {.object = mapped, .key = 11}}});
    rig::start(bank.files());

    EXPECT_EQ(start_effect(1), no_handle);
    EXPECT_EQ(start_effect(2), no_handle);
    const s32 sound = start_effect();
    const auto [left, right] = listen_settled();
    EXPECT_NEAR(frequency(left), frequency_of(60), 1);
    EXPECT_NEAR(frequency(right), frequency_of(67), 1);
    EXPECT_NEAR(loudness(right) / loudness(left), 0.5, 0.02);
    sound_key_off(sound);
    listen(0.2);
    EXPECT_TRUE(sound_all_voices_idle());
}

SOUND_TEST(VoicesAreStolenByPriorityThenAge)
{
    // An effect's number is its priority; 1 and 2 are one sound that may have two voices.
    const struct {
        u8 voices, class_limit;
        std::vector<u16> started;
        std::string alive;
        std::size_t at_once = 1;  // so many of the first begin together
    } cases[] = {
        {3, 3, {20, 10, 30, 10}, "x.xx"}, {3, 3, {20, 20, 20, 20, 20}, "..xxx"}, {3, 3, {20, 30, 20, 10}, "xxx."},
        {8, 2, {10, 30, 20, 10}, ".xx."}, {8, 8, {10, 2, 1, 2, 1}, "xx.x."},     {8, 8, {3}, "."},
        {2, 2, {20, 20, 20}, "x.x", 2},
    };
    for (const auto& [voices, class_limit, started, alive, at_once] : cases) {
        Bank bank;
        const u16 sample = bank.add_sample(tone()), any = bank.add_macro(one_shot(sample)),
                  two = bank.add_macro(one_shot(sample));
        std::map<u16, Effect> effects{{1, {.object = two, .priority = 1, .limit = 2}},
                                      {2, {.object = two, .priority = 2, .limit = 2}},
                                      {3, {.object = two, .limit = 0}}};
        for (const u8 priority : std::array<u8, 3>{10, 20, 30}) effects[priority] = {.object = any, .priority = priority};
        bank.add_effects(rig::effect_group, effects);
        rig::start(bank.files(), voices, class_limit);

        std::vector<s32> sounds;
        for (const u16 effect : started) {
            sounds.push_back(start_effect(effect));
            if (sounds.size() >= at_once) listen(0.05);
        }
        std::string found;
        for (const s32 sound : sounds) found += sound_check_handle(sound) == no_handle ? '.' : 'x';
        EXPECT_EQ(found, alive);
    }
}

SOUND_TEST(StolenVoiceLeavesNoStep)
{
    Bank bank;
    const u16 level = bank.add_macro(one_shot(bank.add_sample({.values = std::vector<s16>(400, 8000), .loop_length = 400})));
    bank.add_effects(rig::effect_group, {{0, {.object = level}}, {1, {.object = bank.add_macro({Wait{}})}}});
    rig::start(bank.files(), 1, 1);
    start_effect(0);
    EXPECT_EQ(start_effect(1), no_handle) << "a voice that has not begun is not stolen";
    listen(0.2);
    EXPECT_NE(start_effect(1), no_handle);
    const Wave wave = listen(1).left;
    EXPECT_EQ(std::ranges::adjacent_find(wave, [](f64 a, f64 b) { return std::abs(a - b) > 0.01; }), wave.end());
    EXPECT_LT(wave.back(), wave.front() / 10);
}

SOUND_TEST(ObjectsStayWhileAGroupThatBringsThemIsPushed)
{
    Bank bank;
    for (u16 group = 10; group < 14; ++group) bank.add_effects(group, {{group, {.object = bank.add_macro({End{}})}}});
    const Bank::Files files = bank.files();
    rig::start(files);
    const Ptr<void> groups = rig::in_memory(files.groups), objects = rig::in_memory(files.objects);

    std::minstd_rand random;
    std::vector<u16> pushed;
    for (int step = 0; step < 3000; ++step) {
        const u16 group = u16(9 + random() % 5);
        if (random() % 5 < (step < 1500 ? 1 : 4)) {
            ASSERT_EQ(pop_sound_group(), !pushed.empty());
            if (!pushed.empty()) pushed.pop_back();
        } else if (push_sound_group(groups, group, 0, nullptr, objects)) pushed.push_back(group);
        else ASSERT_TRUE(group == 9 || pushed.size() == 128);
        ASSERT_LE(pushed.size(), 128u);

        const Ptr<u16> effect{synth::lookup_sfx(group)};
        ASSERT_EQ(effect ? *effect : 0, std::ranges::count(pushed, group) ? group : 0);
        const bool is_brought = group > 9 && std::ranges::any_of(pushed, [&](u16 other) { return other >= group; });
        ASSERT_EQ(synth::lookup_macro(group - 9) != 0, is_brought);
    }
}

// A mod numbers its groups as it likes.
SOUND_TEST(EffectsLeaveWithTheirGroupThoughSongsHaveItsNumber)
{
    Bank songs, effects;
    songs.add_songs(rig::song_group, {});
    rig::start(songs.files());
    effects.add_effects(rig::song_group, {{5, {}}});
    const Bank::Files files = effects.files();
    ASSERT_EQ(push_sound_group(rig::in_memory(files.groups), rig::song_group, 0, nullptr, rig::in_memory(files.objects)), 1);
    EXPECT_NE(synth::lookup_sfx(5), 0u);
    pop_sound_group();
    EXPECT_EQ(synth::lookup_sfx(5), 0u);
}

// As a mod has them: in memory of its own, and without a group.
SOUND_TEST(SingleSoundsAreRegisteredAndCanBeChangedInPlace)
{
    constexpr u16 id = 0x3000;
    rig::start(Bank().files());
    const auto put = [](const File& file) { return rig::in_memory(file).address; };
    File wave;
    for (int i = 0; i < 600; ++i) wave.add<s16>(std::lround(8000 * std::sin(std::numbers::pi * i / 25)));
    const u32 samples = put(wave), directory = put(File().add<u32>(id << 16, 0, 0, 0x3C005622, 500, 0, 500, 0xFFFF0000)),
              macro = put(File().add<u32>(id << 8 | 0x10, 0, 4, 0xFFFF0000)),
              effect = put(File().add<u32>(id << 16 | id, 0xFF407F40, 0x3C000000));
    EXPECT_EQ(synth::register_sample_directory(directory, samples), 1);
    synth::use_sample(id, directory);
    EXPECT_EQ(synth::register_macro(id, macro), 1);
    EXPECT_EQ(synth::register_macro(id, macro), 0);
    EXPECT_EQ(synth::register_sfx_directory(77, 1, effect), 1);
    EXPECT_EQ(synth::register_sfx_directory(77, 1, effect), 0);

    const auto hear_anew = [] {
        sound_stop_all();
        start_effect(id, synth::no_byte);
        return listen_settled().left;
    };
    const Wave before = hear_anew();
    EXPECT_NEAR(frequency(before), tone_frequency, 1);
    *Ptr<u8>(synth::lookup_sfx(id) + 6) = 10;
    *Ptr<u32>(directory + 12) = 0x3C002B11;
    const Wave after = hear_anew();
    EXPECT_NEAR(frequency(after), tone_frequency / 2, 1);
    EXPECT_LT(loudness(after), loudness(before) / 4);

    synth::unregister_macro(id);
    EXPECT_EQ(synth::lookup_macro(id), macro);
    synth::unregister_macro(id);
    EXPECT_EQ(synth::lookup_macro(id), 0u);
    EXPECT_EQ(synth::release_sample(id), 1);
    EXPECT_EQ(synth::release_sample(id), 0);
    EXPECT_EQ(synth::unregister_sfx_directory(77), 1);
    EXPECT_EQ(start_effect(id), no_handle);
}

// The game asks for no delay line, so a mod makes one while it plays.
SOUND_TEST(EchoRepeatsWhatIsSentToIt)
{
    Bank bank;
    const u16 macro = bank.add_macro(ringing(bank.add_sample(tone(10, 0)), {ScaleReverb{.add = 127}}));
    bank.add_effects(rig::effect_group, {{0, {.object = macro}}});
    rig::start(bank.files());
    const Local<EchoParameters> echo;
    sound_install_aux_effect(*echo);  // nothing to echo in yet
    const std::size_t blocks = rig::state.blocks.size();
    for (const u16 milliseconds : std::array<u16, 2>{100, 300}) synth::delay_line_init(rig::rate, milliseconds);
    const Ptr<u32> behind(*rig::state.blocks.rbegin() +
                          (300 * rig::rate / 1000 / orvane::frame_samples + 1) * orvane::frame_samples * 2);
    *behind = 1;
    echo->length_ms = 60000;  // both more than there is room for
    echo->tap_count = 200;
    echo->tap_delays_ms[0] = 200;
    echo->tap_gains[0] = 64;
    sound_install_aux_effect(*echo);
    EXPECT_EQ(*behind, 1u);

    start_effect();
    const std::vector starts = onsets(listen(0.45).left);
    ASSERT_EQ(starts.size(), 2u);
    EXPECT_NEAR(starts[1] - starts[0], 0.2, 0.002);
    sound_remove_aux_effect();
    listen(0.2);
    start_effect();
    EXPECT_EQ(onsets(listen(0.45).left).size(), 1u);
    synth::delay_line_init(rig::rate, 0);
    EXPECT_EQ(rig::state.blocks.size(), blocks);
}

// Of the 80 ms that a sound may take to the device, the rest belongs to the way out.
SOUND_TEST(HandsOverASoundWithinSixBuffers)
{
    Bank bank;
    const u16 macro = bank.add_macro(ringing(bank.add_sample(tone(10, 0))));
    start_with(bank, macro);
    for (int i = 0; i < 12; ++i) {
        start_effect();
        const std::vector starts = onsets(listen(0.2).left);
        ASSERT_EQ(starts.size(), 1u);
        EXPECT_LT(starts[0], 6.0 * orvane::frame_samples / rig::rate) << i;
    }
}

// While the PC stalls, the console asks for buffers and no frame is made.
SOUND_TEST(StallRepeatsNothingAndIsMadeUpFor)
{
    Bank bank;
    const u16 macro = bank.add_macro(one_shot(bank.add_sample(tone())));
    start_with(bank, macro);
    start_effect();
    listen(latency);
    for (const auto& [asked, least, most] : {std::array<u32, 3>{4, 4, 4}, {5, 5, 5}, {30, 5, 6}}) {
        const Wave& wave = (rig::state.heard = {})[0];
        for (u32 i = 0; i < asked; ++i) try_send(*rig::state.buffer_events, nullptr);
        for (int i = 0; i < 3; ++i) rig::state.frame();
        const std::size_t played = wave.size() / orvane::frame_samples;
        EXPECT_TRUE(played >= least && played <= most) << played << " of " << asked;
        for (int i = 0; i < 20; ++i) rig::retrace();
        EXPECT_LT(impurity(wave), 0.015) << asked;
    }
}

SOUND_TEST(FullCacheKeepsWhatTheMixerNeeds)
{
    rig::start(Bank().files());
    synth::Blocks room;
    synth::SampleCache cache(room, 16, 2);
    cache.begin_frame();
    const u32 first = cache.fetch(0x100), second = cache.fetch(0x200);
    EXPECT_EQ(cache.fetch(0x300), 0u);
    cache.begin_frame();
    EXPECT_EQ(cache.fetch(0x100), first);
    EXPECT_EQ(cache.fetch(0x300), second);
}

SOUND_TEST(EveryRequestedTransferArrives)
{
    rig::start(Bank().files());
    File words;
    for (u32 i = 0; i < 200; ++i) words.add<u32>(i);
    const u32 source = rig::on_cartridge(words);
    const Local<u32> read(200);
    for (u32 i = 0; i < 196; i += 4) audio_dma_request(read + i, source + 4 * i, 13);
    audio_dma_request_wait(read + 196, source + 4 * 196, 16);
    for (u32 i = 0; i < 200; ++i) ASSERT_EQ(read[i], i);
}

SOUND_TEST(LibraryGivesBackItsMemoryAndStaysOffWithoutAny)
{
    EXPECT_TRUE(start_effect() == no_handle && sound_all_voices_idle() && !pop_sound_group() && !sound_get_info());
    EXPECT_EQ(sound_init(0, 32, 16, 16, 0, 0), -1);
    for (const u32 room : {100u, 100'000u}) {
        rig::state.room = room;
        EXPECT_EQ(sound_init(rig::rate, 32, 16, 16, 0, 0), -1);
        EXPECT_TRUE(!sound_is_initialised() && start_effect() == no_handle);
        sound_exit();
        EXPECT_TRUE(rig::state.blocks.empty());
    }

    rig::state.room = 1 << 20;
    ASSERT_EQ(sound_init(rig::rate, 40, 16, 16, 100, LongSoundFrames), 0);
    EXPECT_EQ(sound_get_info()->voices, 32);
    const std::size_t blocks = rig::state.blocks.size();
    sound_exit_keep_thread();
    EXPECT_FALSE(listen_settled().left.empty());
    ASSERT_EQ(sound_reinit(rig::rate, 8, 4, 4, 100, 0), 0);
    EXPECT_EQ(rig::state.blocks.size(), blocks);

    set_sound_hw_flag();
    EXPECT_TRUE(listen(0.1).left.empty());
    sound_exit();
    EXPECT_TRUE(rig::state.blocks.empty());
}

namespace game {

extern Routine<void()> sounds_forgotten_noop;

}

namespace game::synth {

extern Routine<void()> tick_noop, sound3d_shutdown;
extern Routine<void(u16 id, u32 entry)> sample_use_noop, sample_release_noop;

}

SOUND_TEST(ModsCanFollowItFromItsStartToItsEnd)
{
    static s32 starts, ticks, ends;
    static std::multiset<u32> samples;
    const Instead start(sounds_forgotten_noop, [](u8*, zarn_context*) { ++starts, samples.clear(); });
    const Instead use(synth::sample_use_noop, [](u8*, zarn_context* cpu) { samples.insert(u32(cpu->r[reg::a0])); });
    const Instead release(synth::sample_release_noop, [](u8*, zarn_context* cpu) { samples.extract(u32(cpu->r[reg::a0])); });
    const Instead tick(synth::tick_noop, [](u8*, zarn_context*) { ++ticks; });
    const Instead end(synth::sound3d_shutdown, [](u8*, zarn_context*) { ends += sound_is_initialised(); });
    Bank bank;
    const u16 sample = bank.add_sample(tone()), macro = bank.add_macro(one_shot(sample));
    starts = 0;
    start_with(bank, macro);
    EXPECT_EQ(starts, 1);
    EXPECT_EQ(samples, (std::multiset<u32>{sample, sample})) << "both groups bring it";
    while (pop_sound_group()) {}
    EXPECT_TRUE(samples.empty());

    ticks = ends = 0;
    listen(1);
    EXPECT_NEAR(ticks, f64(rig::rate) / (2 * orvane::frame_samples), 2);
    EXPECT_EQ(ends, 0);
    for (int i = 0; i < 2; ++i) sound_exit_keep_thread();
    EXPECT_EQ(ends, 1);
}

// Passes by not crashing and not hanging; the sanitizers see the rest.
SOUND_TEST(DamagedDataPlaysWronglyAtWorst)
{
    Bank bank;
    Sample compressed = tone();
    compressed.compressed = true;
    const u16 plain = bank.add_macro(one_shot(bank.add_sample(tone(20, 5)), {SetEnvelope{bank.add_envelope({})}}));
    std::minstd_rand random;
    Macro wild{StartSample{.sample = bank.add_sample(compressed)}};
    wild.resize(60, End{});
    const u16 layers = bank.add_layers({{.macro = plain}, {.macro = u16(plain + 1)}});
    Pattern pattern = Pattern().note(0, 60, 20).program(5, 0).note(30, 64, 20).controller(40, 65, 127);
    pattern.bends = {{3, 100}, {20, 16000}};
    const File song = song_file({.tracks = {{0, {{0, pattern}}}}, .loop_end = 60, .tempo_changes = {{10, 200}}});

    for (int round = 0; round < 100; ++round) {
        for (Step& step : std::span(wild).subspan(1)) step.bits = (u64(random()) << 33 ^ random()) >> 8 * (random() % 6);
        Bank varied = bank;
        varied.add_macro(wild);
        varied.add_effects(rig::effect_group, {{0, {.object = layers}}});
        varied.add_songs(rig::song_group, {.programs = {{0, {.object = layers}}}, .songs = {{0, {}}}});
        Bank::Files files = varied.files();
        File damaged_song = song;
        File& file = *std::array{&files.groups, &files.objects, &files.sample_directory, &damaged_song}[round % 4];
        for (u32 i = 0; i <= file.size() / 40; ++i) file.bytes[random() % file.size()] = u8(random() % 2 ? random() : 0);

        rig::start(files, 4, 4);
        start_effect();
        start_group_song(rig::song_group, 0, rig::in_memory(damaged_song), nullptr);
        listen(0.25);
    }
}
