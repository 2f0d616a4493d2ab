#include "tests/game/sound/library/studio.h"

#include "game/sound/library/voices/controllers.h"

#include <random>

static void start_with_tone(const EnvelopeTable& envelope = {.release_ms = 0})
{
    Bank bank;
    const u16 macro = bank.add_macro(one_shot(bank.add_sample(tone()), {SetEnvelope{bank.add_envelope(envelope)}}));
    const u16 octave_up = bank.add_layers({{.macro = macro, .transpose = 12}});
    const u16 fifth_up = bank.add_layers({{.macro = macro, .transpose = 7}});
    bank.add_songs(rig::song_group, {.programs = {{0, {.object = macro}}, {5, {.object = octave_up}}},
                                     .drums = {{0, {.object = fifth_up}}},
                                     .songs = {{0, {}}}});
    rig::start(bank.files());
}

static Ptr<void> load(const Song& song) { return rig::in_memory(song_file(song)); }
static s32 start(const Song& song, Ptr<SongStartParams> parameters = {})
{
    return start_group_song(rig::song_group, 0, load(song), parameters);
}

static Song song_of(const Pattern& pattern, u8 channel = 0) { return {.tracks = {{channel, {{0, pattern}}}}}; }
static Pattern long_note(s32 key) { return Pattern().note(0, key, 20 * beat); }

// One short note on each beat, for ever.
static Song beats(s32 key = 60)
{
    return {.tempo = 300, .tracks = {{0, {{0, Pattern().note(0, key, beat / 2).trigger(3 * beat / 4)}}}}, .loop_end = beat};
}

SOUND_TEST(NotesBeginWhenTheSongSays)
{
    start_with_tone();
    std::minstd_rand random;
    Pattern pattern;
    std::vector<f64> times;
    constexpr u32 change = 8 * beat;
    for (u32 tick = 0; tick < 2 * change; tick += 150 + u32(random() % 300)) {
        pattern.note(tick, 60, 20);
        times.push_back((std::min(tick, change) / 100.0 + (std::max(tick, change) - change) / 170.0) * 60 / beat);
    }
    Song song = song_of(pattern);
    song.tempo = 100;
    song.tempo_changes = {{change, 170}};
    const s32 handle = start(song);

    const std::vector heard = onsets(listen(8).left);
    ASSERT_EQ(heard.size(), times.size());
    for (std::size_t i = 0; i < times.size(); ++i) EXPECT_NEAR(heard[i] - heard[0], times[i], times[i] < 4.8 ? 0.011 : 0.016);
    EXPECT_FALSE(song_is_active(handle));
}

SOUND_TEST(EventsChooseWhatIsHeard)
{
    Pattern bent = long_note(60);
    bent.bends = {{0, 8200}, {10, 16383}, {20, 4096}, {100 * beat, 0}};
    const struct {
        Song song;
        f64 key, loudness;
    } cases[] = {
        {song_of(long_note(60)), 60, 1},
        {song_of(long_note(60), 9), 67, 1},
        {song_of(Pattern().program(0, 5).program(0, 6).note(0, 50, beat)), 62, 1},
        {song_of(long_note(60).controller(10, 7, 64)), 60, 0.5},
        {song_of(bent), 59, 1},
        {{.tracks = {{0, {{0, long_note(60), -3, -75}}}}}, 57, 0.25},
        {{.tracks = {{0, {{0, long_note(64).note(30, 50, beat)}, {10, {}}}}}}, 64, 1},
        {song_of(long_note(60).controller(0, 65, 127).note(40, 65, beat)), 65, 1},  // takes the first note's voice
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(&expected - cases);
        start_with_tone();
        start(expected.song);
        listen(0.1);
        const Wave wave = listen_settled().left;
        EXPECT_NEAR(frequency(wave), frequency_of(expected.key), 1);
        EXPECT_NEAR(loudness(wave) / (0.53 * tone_amplitude), expected.loudness, 0.03);
    }
}

// Our writer makes no such bytes, but a cartridge may have them.
SOUND_TEST(OneByteOfACurveHasASignOnlyInBends)
{
    start_with_tone();
    Pattern pattern = long_note(60);
    pattern.bends = {{0, synth::controller::centre + 0x3F}};
    pattern.modulations = {{0, 0x3F}};
    cartridge::File file = song_file(song_of(pattern));
    ASSERT_EQ(std::ranges::count(file.bytes, 0x3F), 2);
    std::ranges::replace(file.bytes, u8(0x3F), u8(0x70));
    start_group_song(rig::song_group, 0, rig::in_memory(file), nullptr);
    listen(0.1);
    const synth::Channel& channel = *synth::find_channel({0, 0});
    EXPECT_EQ(channel.get_wide(synth::controller::PitchBend), synth::controller::centre - 0x10);
    EXPECT_EQ(channel.get_wide(synth::controller::Modulation), 0x70);
}

// It comes after the one that lets go of the last note.
SOUND_TEST(BendsGoOnToTheLastTickOfASong)
{
    constexpr s32 step = 13;  // of the song in each tick, at its tempo
    start_with_tone();
    Pattern pattern = Pattern().note(0, 60, beat);
    for (s32 tick = 1; tick < 600; ++tick) pattern.bends[u32(tick)] = synth::controller::centre + tick;
    const s32 song = start(song_of(pattern));
    listen(1);
    EXPECT_FALSE(song_is_active(song));
    const s32 last_bend = synth::find_channel({0, 0})->get_wide(synth::controller::PitchBend) - synth::controller::centre;
    EXPECT_GE(last_bend, s32(beat) + step);
}

SOUND_TEST(LoopLeavesOutTheIntroduction)
{
    start_with_tone();
    const auto bar = [](s32 key) { return Pattern().note(0, key, beat / 2); };
    start(
        {.tempo = 300, .tracks = {{0, {{0, bar(72)}, {beat + beat / 4, bar(60)}}}}, .loop_start = beat, .loop_end = 2 * beat});
    listen(0.2);
    const Wave wave = listen(1).left;
    EXPECT_EQ(onsets(wave).size(), 5u);
    EXPECT_LT(strength(wave, frequency_of(72)), strength(wave, frequency_of(60)) / 20);
}

SOUND_TEST(SongsLoopPauseAndEnd)
{
    start_with_tone();
    const s32 song = start(beats());
    EXPECT_EQ(onsets(listen(2).left).size(), 10u);
    EXPECT_NEAR(song_get_loop_count(song), 9.5, 0.5);

    song_set_speed(song, normal_song_speed / 2);
    EXPECT_NEAR(f64(onsets(listen_settled(2).left).size()), 5.5, 0.5);
    song_set_speed(song, normal_song_speed);

    song_pause(song);
    EXPECT_TRUE(onsets(listen_settled(0.5).left).empty());
    song_resume(song);
    song_set_track_mask(song, ~1u, ~0u);
    EXPECT_TRUE(onsets(listen(0.5).left).empty());
    song_set_track_mask(song, 1, 0);
    EXPECT_FALSE(onsets(listen(0.5).left).empty());

    EXPECT_TRUE(song_set_looping(song, 0));
    listen(0.3);
    EXPECT_FALSE(song_is_active(song) || song_set_looping(song, 1));
}

SOUND_TEST(SlotsAndNotesComeBack)
{
    start_with_tone({.release_ms = 5000});
    Pattern chord;
    for (s32 key = 40; key < 50; ++key) chord.note(0, key, 10);
    for (int round = 0; round < 40; ++round) start(song_of(chord)), listen(0.1);
    sound_stop_all();
    listen(0.2);

    EXPECT_EQ(start_group_song(rig::song_group, 1, load(beats()), nullptr), no_handle);
    for (int slot = 0; slot < 8; ++slot) EXPECT_EQ(song_get_group(start(beats())), 23 + slot);
    EXPECT_EQ(start(beats()), no_handle);
    EXPECT_GT(loudness(listen(0.3).left), 0.1);
}

SOUND_TEST(StartParametersAndTrackGroupsAct)
{
    start_with_tone();
    const Local<SongStartParams> parameters;
    const Local<u8> groups(4);
    groups[0] = 1, groups[1] = 5, groups[2] = 200, groups[3] = 200;
    parameters->flags = SongStartParams::Paused | SongStartParams::Fades | SongStartParams::HasTrackGroups;
    parameters->track_group_count = 2;
    parameters->faded_group_count = 1;
    parameters->track_groups = groups;
    parameters->faded_groups = groups + 1;
    const s32 song = start({.tracks = {{0, {{0, long_note(60)}}}, {1, {{0, long_note(67)}}}}}, parameters);
    listen(0.1);
    sound_fade_group(127, 0, 5);
    song_set_track_group(song, 1, 40);  // there is none of this number
    EXPECT_EQ(loudness(listen_settled().left), 0);
    song_resume(song);
    EXPECT_NEAR(frequency(listen_settled().left), frequency_of(67), 1);

    song_fade(0, 200, song, FadeEnd::Stop);
    listen(0.3);
    EXPECT_TRUE(!song_is_active(song) && sound_all_voices_idle());
}

SOUND_TEST(ASongIsHeardAfterOneThatWasFadedOut)
{
    start_with_tone();
    const auto loudness_of_next = [] {
        const s32 song = start(song_of(long_note(60)));
        const f64 heard = loudness(listen_settled().left) / (0.53 * tone_amplitude);
        song_fade(0, 20, song, FadeEnd::Stop);
        listen(latency);
        return heard;
    };
    for (int round = 0; round < 2; ++round) EXPECT_NEAR(loudness_of_next(), 1, 0.03);
    synth::start_group_fade(64, 0, AllSongGroups, FadeEnd::Nothing, 0);
    listen(latency);
    EXPECT_NEAR(loudness_of_next(), 0.5, 0.03) << "a mod may hold all songs down";
}

SOUND_TEST(OneSongGivesWayToAnother)
{
    for (const u8 flags : std::array<u8, 4>{0, SongCommand::Deferred, SongCommand::PausesOld, SongCommand::MutesOld}) {
        SCOPED_TRACE(+flags);
        start_with_tone();
        const Local<SongCommand> command;
        const Local<s32> next;
        const s32 old = command->old_song = start(beats());
        command->fade_out_ms = command->fade_in_ms = 50;
        command->data = load(song_of(long_note(67)));
        command->group_id = rig::song_group;
        command->volume = 127;
        command->flags = flags;
        song_command(*command, next);

        listen(0.1);
        EXPECT_EQ(song_command_done(*next), flags != SongCommand::Deferred);
        if (flags == SongCommand::Deferred) song_fade(64, 0, *next, FadeEnd::Nothing);
        listen(0.2);
        EXPECT_TRUE(song_command_done(*next) && song_is_active(*next));
        EXPECT_EQ(song_is_active(old), flags == SongCommand::PausesOld || flags == SongCommand::MutesOld);
        const Wave wave = listen_settled(0.3).left;
        EXPECT_NEAR(frequency(wave), frequency_of(67), 1);
        EXPECT_NEAR(loudness(wave) / (0.53 * tone_amplitude), flags == SongCommand::Deferred ? 0.5 : 1, 0.03);

        command->old_song = *next;
        command->next_song = old;
        command->flags = SongCommand::Continues;
        song_command(*command, next);
        EXPECT_EQ(*next, song_is_active(old) ? old : no_handle);
        listen(0.1);
        EXPECT_EQ(loudness(listen_settled(0.3).left) > 0, flags == SongCommand::PausesOld);
    }
}
