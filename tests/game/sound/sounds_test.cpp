#include "game/core/clock.h"
#include "game/core/devices/scheduler.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/race/feedback.h"
#include "game/sound/clock.h"
#include "game/sound/listeners.h"
#include "game/sound/positions.h"
#include "game/sound/sequences.h"
#include "game/sound/startup.h"
#include "game/sound/thread.h"
#include "game/vehicle/car_sounds.h"
#include "game/vehicle/simulation.h"
#include "game/vehicle/slots.h"
#include "game/vehicle/stand_in/car_sounds.h"
#include "guest/exports.h"
#include "tests/game/loaded_game.h"
#include "tests/game/sound/library/studio.h"

// Of the demonstration cartridge.
constexpr s32 click = down_sound, beep = green_light_sound, burst = large_burst_sound, loop = tyre_sound;
constexpr f64 beep_frequency = 880, engine_frequency = 126;

// Variables that their file keeps to itself.
const Global<List> free_changes{0x80146138};
const Global<s32> start_budget{0x80144DB8};

static void ticks(s32 count)
{
    const Local<GameMessage> retrace;
    retrace->type = MessageType::Retrace;
    for (s32 i = 0; i < count; ++i) {
        try_send(sound_thread_queue, retrace);
        rig::retrace();
        advance_sound_clock();
    }
}

static Recording hear(f64 seconds)
{
    ticks(9);
    auto& [left, right] = rig::state.heard = {};
    ticks(s32(60 * seconds));
    return {left, right};
}

// Among many tones, to a few cents.
static f64 strongest(const Wave& wave, f64 from, f64 to)
{
    std::map<f64, f64> frequencies;
    for (f64 frequency = from; frequency < to; frequency *= 1.002) frequencies[strength(wave, frequency)] = frequency;
    return frequencies.rbegin()->second;
}

static VoiceState state_of(s32 handle)
{
    const Ptr<SoundVoice> voice = lookup_sound_handle(handle);
    return voice ? voice->state : VoiceState::Idle;
}

static bool plays(s32 handle) { return state_of(handle) == VoiceState::Playing; }

static void expect_all_free()
{
    EXPECT_EQ(free_voices->count, u32(sound_voice_count));
    EXPECT_EQ(sound_positions.active->count, 0u);
    EXPECT_EQ(free_changes->count, 3 * sound_effect_limit);
    EXPECT_EQ(u32(start_budget), u32(sound_effect_limit));
    EXPECT_TRUE(std::ranges::none_of(sound_commands, [](const SoundCommand& command) { return bool(command.in_use); }));
    EXPECT_TRUE(sound_all_voices_idle());
}

namespace sounds {

constexpr Section section = Section::Added;

static void (*test_body)();

extern Routine<void(u32)> test_thread, retrace_thread;

GAME_ROUTINE(0x80901480, void, test_thread)(u32)
{
    start_sound_system(32, 16, 16, 5, 64, 1.0f, 200.0f, 0);
    ticks(3);
    test_body();
    stop_sound_system();
    sound_exit();
    osDestroyThread(Ptr<OSThread>(free_memory + 0x100000));
    finish();
}

GAME_ROUTINE(0x80901484, void, retrace_thread)(u32)
{
    for (;;) ticks(1);
}

}

// The sound system with its thread and the demonstration's sounds. Retraces go on by themselves only while a test waits.
class Sounds : public LoadedGame {
protected:
    void play(void (*body)())
    {
        const rig::Rig devices;
        *address_of(sound_services) = *address_of(synth::services);
        seconds_per_tick = 1.0f / 60;
        sounds::test_body = body;
        schedule_thread(create_thread(sounds::retrace_thread, 1));
        run(create_thread(sounds::test_thread, 5));
        EXPECT_TRUE(stop_threads(std::chrono::minutes(1)));
    }
};

#define SOUNDS_TEST(name)                       \
    static void name##_body();                  \
    TEST_F(Sounds, name) { play(name##_body); } \
    static void name##_body()

SOUNDS_TEST(AreHeardAtTheirPitchAndOnTheirSide)
{
    start_sound(beep, 0, sound_adds, 0);
    const f64 full = loudness(hear(0.2).left);
    const struct {
        f32 volume, pan, pitch;
        s8 mono;
        f64 left, right;
    } cases[] = {
        {1, -3, 1, 0, std::sqrt(2), 0},
        {1.5f, 1, 0.5f, 0, 0, std::sqrt(2)},
        {0.5f, 0, 1.25f, 0, 0.5, 0.5},
        {1, -1, 1, 1, 1, 1},
    };
    for (const auto& [volume, pan, pitch, mono, left, right] : cases) {
        sound_post_output_setting(mono);
        set_sound_pitch_locked(start_race_sound_locked(beep, 0, sound_replaces, 0, volume, pan, 0), pitch);
        const Recording heard = hear(0.2);
        EXPECT_NEAR(frequency(left ? heard.left : heard.right) / beep_frequency, pitch, 0.002);
        EXPECT_NEAR(loudness(heard.left) / full, left, 0.05) << pan;
        EXPECT_NEAR(loudness(heard.right) / full, right, 0.05) << pan;
    }
    ticks(40);
    expect_all_free();
}

SOUNDS_TEST(TheMostImportantGetTheSlots)
{
    std::vector<s32> handles;
    for (s32 i = 0; i < 40; ++i)
        handles.push_back(start_race_sound_locked(burst, 0, sound_adds, 100 - i, i % 2 ? 1 : 0.1f, 0, 0));
    ticks(9);
    EXPECT_EQ(pending_voices->count, 28u);
    ticks(1);
    EXPECT_EQ(pending_voices->count, 0u);  // it is too late for them
    for (s32 i = 0; i < 40; ++i) EXPECT_EQ(plays(handles[i]), i % 2 && i > 16) << i;

    // As important as the least of them was when it began.
    ticks(20);
    const s32 newer = start_sound(burst, 0, sound_adds, 100 - 17);
    ticks(2);
    EXPECT_TRUE(plays(newer) && !sound_is_active(handles[17]) && plays(handles[19]));

    sound_post_stop_all();
    ticks(20);
    expect_all_free();
}

SOUNDS_TEST(ALoopComesBackWhenThereIsRoomAndItIsHeard)
{
    const s32 handle = start_sound(loop, 0, sound_adds, 50);
    ticks(2);
    EXPECT_TRUE(plays(handle));
    for (s32 i = 0; i < 12; ++i) start_sound(beep, 0, sound_adds, 0);
    ticks(20);
    EXPECT_EQ(state_of(handle), VoiceState::Waiting);
    ticks(40);
    EXPECT_TRUE(plays(handle));

    set_sound_volume_locked(handle, -1);
    ticks(60);
    EXPECT_EQ(state_of(handle), VoiceState::Waiting);
    set_sound_volume_locked(handle, 1);
    EXPECT_GT(loudness(hear(0.1).left), 0.03);
    stop_sound(handle);
    ticks(20);
    expect_all_free();
}

SOUNDS_TEST(AStartMeetsItsTwin)
{
    const struct {
        s32 sound;
        u32 source;
        s32 mode;
        bool old_plays, new_plays;
    } cases[] = {
        {loop, 1, sound_adds, true, true},     {loop, 1, sound_replaces, false, true}, {loop, 1, sound_gives_way, true, false},
        {loop, 2, sound_replaces, true, true}, {beep, 1, sound_gives_way, true, true},
    };
    for (const auto& [sound, source, mode, old_plays, new_plays] : cases) {
        const s32 old = start_sound(loop, 1, sound_adds, 0);
        ticks(2);
        const s32 handle = start_sound(sound, source, mode, 0);
        ticks(2);
        EXPECT_TRUE(plays(old) == old_plays && plays(handle) == new_plays) << sound << ' ' << source << ' ' << mode;
        stop_sound(old);
        stop_sound(handle);
        ticks(20);
        expect_all_free();
    }
}

SOUNDS_TEST(WhatFindsNoRoomIsRefused)
{
    const s32 stale = start_sound(click, 0, sound_adds, 0);
    ticks(20);
    s32 started = 0;
    for (s32 i = 0; i < 100; ++i) started += start_sound(loop, 0, sound_adds, 0) != no_sound;
    EXPECT_EQ(started, 80);
    stop_sound(stale);
    EXPECT_EQ(sound3d_start_at_position(zero_vector, zero_vector, 0, 0, 1, 0, loop, 0, sound_adds, 0), no_sound);
    EXPECT_EQ(free_voices->count, 0u);
    sound_post_stop_all();

    // The thread waits for the lock while its commands run out, or its queue fills with messages that are none.
    const Local<GameMessage> reset;
    reset->type = MessageType::Reset;
    for (const bool fills_queue : {false, true}) {
        const s32 handle = start_sound(loop, 0, sound_adds, 0);
        {
            const Lock lock(sound_command_lock);
            set_sound_params(handle, 0.5f, unchanged, unchanged, unchanged);
            while (fills_queue && try_send(sound_thread_queue, reset)) {}
            for (s32 i = 0; i < 200; ++i) set_sound_params(handle, unchanged, 0.5f, unchanged, unchanged);
            EXPECT_FALSE(start_voice(VoiceKind::Plain, click, 0, 0, {}));
        }
        EXPECT_EQ(lookup_sound_handle(handle)->levels.pan, fills_queue ? 0 : 0.5f);
        stop_sound(handle);
        ticks(20);
        expect_all_free();
    }
}

SOUNDS_TEST(APlaceDecidesVolumeAndDirection)
{
    const struct {
        std::vector<Vec3> listeners;
        Vec3 place;
        f32 falloff, near_gain;
        f32 volume, pan, span;
    } cases[] = {
        {{{0, 0, 0}}, {50, 0, 0}, 100, 2, 0.5f, 0.5f, 0},
        {{{0, 0, 0}}, {150, 0, 0}, 100, 1, 0, 0, 0},
        {{{0, 0, 0}}, {0, 0, -900}, 0, 0.25f, 0.25f, 0, -1},
        {{{7, 8, 9}}, {7, 8, 9}, 100, 0.5f, 0.5f, 0.5f, 0},
        {{{40, 0, 0}, {0, 0, -40}}, {0, 0, 0}, 100, 1, 1, -0.2f, 0.5f},
        {{}, {0, 0, 0}, 100, 1, 0, 0, 0},
    };
    for (const auto& [places, place, falloff, near_gain, volume, pan, span] : cases) {
        std::vector<s32> listeners;
        for (const Vec3& at : places) listeners.push_back(alloc_sound_listener(at, zero_vector, Vec3{0, 0, 1}, Vec3{0, 1, 0}));
        const s32 handle = sound3d_start_if_enabled(place, zero_vector, falloff, 0, near_gain, -1, click, 0, sound_adds, 128);
        ticks(1);
        const SoundLevels levels = lookup_sound_handle(handle)->levels;
        EXPECT_NEAR(levels.volume, volume, 1e-6);
        EXPECT_NEAR(levels.pan, pan, 1e-6);
        EXPECT_NEAR(levels.span, span, 1e-6);
        ticks(20);
        expect_all_free();
        for (const s32 listener : listeners) release_sound_listener(listener);
    }
    EXPECT_EQ(sound3d_start_if_enabled(zero_vector, zero_vector, 0, 0, 1, 0, no_sound, 0, sound_adds, 0), no_sound);
}

SOUNDS_TEST(APauseKeepsThePitchForLater)
{
    const s32 handle = start_sound(beep, 0, sound_adds, 0);
    ticks(4);
    {
        const Lock lock(sound_command_lock);
        post(*new_command(SoundOrder::PauseAll));
    }
    set_sound_pitch_locked(handle, 0.5f);
    const auto [lowest, highest] = std::ranges::minmax(hear(1).left);
    EXPECT_NEAR(lowest, highest, 1e-3);
    race_resume_all_sounds();
    EXPECT_NEAR(frequency(hear(0.2).left), beep_frequency / 2, 1);
}

// As a mod does it, which knows its name.
template <class... Sounds> static s32 start_sequence(f32 window, Sounds... sounds)
{
    Frame frame(5 + sizeof...(sounds));
    auto place = standard_places<u8, f32, s32, u32, s32, Sounds...>.begin();
    const auto pass = [&](auto value) { write(frame, *place++, value); };
    pass(u8(0)), pass(window), pass(sound_adds), pass(0u), pass(s32(sizeof...(sounds)));
    (pass(sounds), ...);
    zarn::overlays::get_base_export("start_sound_sequence")(memory, &frame);
    return read<s32>(frame, reg::v0);
}

SOUNDS_TEST(ASequencePlaysOneAfterTheOther)
{
    const auto heard_within = [](s32 count) {
        std::vector<s32> heard;
        for (s32 i = 0; i < count; ++i, ticks(1))
            for_each_in<SoundVoice>(playing_voices, [&](const SoundVoice& voice) {
                if (heard.empty() || heard.back() != voice.sound_id) heard.push_back(voice.sound_id);
            });
        return heard;
    };
    start_sequence(0.1f, beep, no_sound, click);
    EXPECT_EQ(heard_within(70), (std::vector{beep, click}));
    start_sequence(-1, beep, click);
    EXPECT_TRUE(heard_within(10).empty());
    const s32 sequence = start_sequence(1, loop, click);
    EXPECT_EQ(heard_within(10), std::vector{loop});
    EXPECT_TRUE(flag_sound_record_by_handle(sequence));
    ticks(3);
    EXPECT_TRUE(heard_within(20).empty());
    EXPECT_FALSE(flag_sound_record_by_handle(sequence));

    for (s32 i = 0; i < 6; ++i) EXPECT_NE(start_sequence(1, loop, click, click, click), no_sound);
    EXPECT_EQ(start_sequence(1, loop), no_sound);
    sound_post_stop_all();
    EXPECT_TRUE(heard_within(20).empty());
    EXPECT_EQ(sound_sequences.free->count, 6u);
    expect_all_free();
}

SOUNDS_TEST(SongsAreInTuneAndFadeApartFromEffects)
{
    const struct {
        s32 song, first_key;
        f64 loudness;
    } cases[] = {{6, 76, 0.18}, {0, 76, 0.1}, {1, 78, 0.1}};
    for (const auto& [song, first_key, expected] : cases) {
        sound_post_unload_group();
        sound_post_load_group(song, 1);
        sound_post_load_group(5, 1);
        EXPECT_EQ(requested_sound_group, song);
        const Wave heard = hear(0.3).left;
        EXPECT_NEAR(loudness(heard), expected, 0.03) << song;
        EXPECT_NEAR(69 + 12 * std::log2(strongest(heard, 400, 900) / 440), first_key, 0.06) << song;
    }
    sound_post_volume_fade(0, 1, 1, 0);
    EXPECT_GT(loudness(hear(0.3).left), 0.04);
    ticks(40);
    EXPECT_EQ(loudness(hear(0.1).left), 0);
    start_sound(beep, 0, sound_adds, 0);
    const f64 full = loudness(hear(0.1).left);
    sound_post_volume_fade_second(0.5f, 0);
    EXPECT_NEAR(loudness(hear(0.1).left) / full, 0.5, 0.02);
}

SOUNDS_TEST(TheSystemTakesAnySize)
{
    const struct {
        u8 effect_limit, music_limit;
        s32 listeners, positions;
        u32 voices;
        s32 bits;
        u32 free_listeners, free_positions;
    } starts[] = {
        {16, 16, 1, 1, 80, 7, 5, 64},  // the same size goes on as it is
        {8, 0, 0, 0, 16, 4, 0, 0},
        {4, 0, 0, 61, 65, 7, 0, 0},
        {16, 16, 5, 64, 80, 7, 5, 64},
    };
    const u32 memory = game_heap_largest_free(nullptr);
    for (const auto& start : starts) {
        start_sound_system(32, start.effect_limit, start.music_limit, start.listeners, start.positions, 1.0f, 200.0f, 0);
        EXPECT_TRUE(free_voices->count == start.voices && voice_handle_bits == start.bits);
        EXPECT_TRUE(sound_listeners.free->count == start.free_listeners && sound_positions.free->count == start.free_positions);
        sound_post_load_group(6, 1);
        EXPECT_EQ(loudness(hear(0.1).left) > 0.01, start.music_limit > 0);
        sound_post_unload_group();
        for (s32 i = 0; i < 3; ++i) start_sound(loop, 0, sound_adds, 0);
        sound3d_start_at_position(zero_vector, zero_vector, 0, 0, 1, 0, loop, 0, sound_adds, 0);
        EXPECT_GT(loudness(hear(0.1).left), 0.03);
    }
    EXPECT_EQ(game_heap_largest_free(nullptr), memory);
}

static Recording drive(CarRecord& car)
{
    for (s32 i = 0; i < 20; ++i, ticks(1)) {
        update_player_views();
        update_car_sounds(car);
    }
    return hear(0.3);
}

SOUNDS_TEST(EnginesFollowTheirCars)
{
    player_count = view_count = 1;
    active_car_count = 6;
    setting(Setting::EffectVolume) = 10;
    for (s32 i = 0; i < most_cars; ++i) {
        cars[i].index = i;
        cars[i].driver = i == 0 ? Driver::Player : Driver::Computer;
        cars[i].orientation = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
        cars[i].weight = 3000, cars[i].mass = 93;
    }
    restore_player_listeners();

    start_car_sounds(cars[0]);
    start_car_sounds(cars[0]);
    for (const auto& [turns, pitch] : {std::pair{3000, 0.81}, {7000, 1.49}}) {
        cars[0].shown_engine_speed = turns;
        EXPECT_NEAR(strongest(drive(cars[0]).left, 60, 300) / engine_frequency, pitch, 0.01);
    }
    reset_car_feedback_state(0);

    start_car_sounds(cars[5]);
    cars[5].world_position = {250, 0, 100};
    for (const s8 mirrored : std::array<s8, 2>{0, 1}) {
        track_mirror_flag = mirrored;
        const Recording heard = drive(cars[5]);
        EXPECT_GT(loudness(mirrored ? heard.left : heard.right), 1.5 * loudness(mirrored ? heard.right : heard.left));
    }

    state_flags = state_demo_race;  // in which no motor of a controller runs
    simulation_gate = 1;
    pause_race_feedback();
    free_player_sound_slots();
    ticks(20);
    EXPECT_TRUE(simulation_gate == 0 && sound_listeners.free->count == 5 && player_inputs[0].listener == no_listener);
    expect_all_free();
}
