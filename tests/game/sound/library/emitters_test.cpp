#include "tests/game/sound/library/studio.h"

#include "game/sound/library/places/emitters.h"
#include "game/sound/library/voices/voices.h"

constexpr Vec3 here{100, 0, 0}, at_rest{};
constexpr f32 range = 10;

// It looks along x, so its right is z.
static void start_with_listener(Ptr<SoundListener> listener)
{
    Bank bank;
    const u16 macro = bank.add_macro(one_shot(bank.add_sample(tone())));
    start_with(bank, macro);
    sound3d_add_listener(listener, here, at_rest, {1, 0, 0}, {0, 1, 0}, 8, 4, 340, SoundListener::Doppler, 127);
}

SOUND_TEST(EmittersAreHeardFromWhereTheyAre)
{
    using Controls = std::array<s32, 4>;  // volume, pan, span, pitch
    const struct {
        Vec3 offset, velocity;
        f32 curve;
        u32 listeners;
        Controls expected;
    } cases[] = {
        {{0, 0, 0}, {}, 0, 1, {127, 64, 64, 8192}},
        {{0, 0, 5}, {}, 0, 1, {63, 127, 64, 8192}},
        {{0, 0, -5}, {}, 1, 1, {95, 0, 64, 8192}},
        {{4, 0, 3}, {-10, 0, 0}, 0, 1, {63, 102, 32, 8440}},
        {{-5, 0, 0}, {-10, 0, 0}, 0, 1, {63, 64, 127, 7957}},
        {{0, 0, 11}, {}, 0, 1, {0, 64, 64, 8192}},
        {{0, 0, 3}, {}, 0, 3, {127, 127, 64, 8192}},
    };
    for (const auto& [offset, velocity, curve, count, expected] : cases) {
        const Local<SoundListener> listeners(count);
        const Local<SoundEmitter> emitter;
        start_with_listener(listeners);
        for (u32 i = 1; i < count; ++i)
            sound3d_add_listener(listeners + i, here, at_rest, {1, 0, 0}, {0, 1, 0}, 8, 4, 340, 0, 127);
        sound3d_add_emitter_by_fx(emitter, here + offset, velocity, range, curve, 0, 0, 127, 0);
        listen(0.1);

        using namespace synth::controller;
        const synth::Channel& channel = *synth::voices()[0].channel;
        EXPECT_EQ((Controls{channel.get_wide(Volume) >> 7, channel.get_wide(Pan) >> 7,
                            channel.get_wide(synth::controller::Span) >> 7, channel.get_wide(synth::controller::PitchFactor)}),
                  expected);
        EXPECT_EQ(sound3d_emitter_handle(*emitter), 0) << "it is started once";
        sound_stop_all();
        EXPECT_FALSE(sound3d_emitter_active(*emitter));
    }
}

SOUND_TEST(SilentEmittersWaitOrLeave)
{
    const Local<SoundListener> listener;
    const Local<SoundEmitter> kept, other;
    start_with_listener(listener);
    const Vec3 far = here + Vec3{20, 0, 0};
    EXPECT_EQ(sound3d_add_emitter_by_fx(nullptr, far, at_rest, range, 0, 0, 0, 127, 0), no_handle);
    sound3d_add_emitter_by_fx(kept, here, at_rest, range, 0, SoundEmitter::StopsWhenSilent | SoundEmitter::Kept, 0, 127, 0);
    sound3d_add_emitter_by_fx(other, here, at_rest, range, 0, SoundEmitter::StopsWhenSilent, 0, 127, 0);
    for (const Vec3& place : {here, far, here}) {
        sound3d_update_listener(*listener, place, at_rest, {1, 0, 0}, {0, 1, 0}, 127);
        listen(0.2);
        EXPECT_EQ(sound_all_voices_idle(), place.x == far.x);
    }
    EXPECT_TRUE(sound3d_emitter_active(*kept) && !sound3d_emitter_active(*other));
    EXPECT_NE(sound3d_add_emitter_by_fx(nullptr, here, at_rest, range, 0, 0, 0, 127, 0), no_handle);
    sound_stop_all();
}

SOUND_TEST(AnEmitterThatIsAddedAgainHasOneSound)
{
    const Local<SoundListener> listener;
    const Local<SoundEmitter> emitter;
    start_with_listener(listener);
    for (int round = 0; round < 2; ++round) {
        sound3d_add_emitter_by_fx(emitter, here, at_rest, range, 0, 0, 0, 127, 0);
        listen(0.1);
    }
    EXPECT_FALSE(sound_all_voices_idle());
    sound3d_remove_emitter(emitter);
    listen(0.1);
    EXPECT_TRUE(sound_all_voices_idle());
}

SOUND_TEST(EmitterJoinsItsGroupOnlyIfItIsLouder)
{
    for (const auto& [distance, frames] : {std::pair{4.8f, 60}, {4.0f, 20}, {2.0f, 1}}) {
        const Local<SoundListener> listener;
        const Local<SoundEmitter> first, second;
        start_with_listener(listener);
        sound3d_add_emitter_keyed(first, here + Vec3{5, 0, 0}, at_rest, range, 0, SoundEmitter::Grouped, 0, 7, 127, 0);
        listen(0.1);
        sound3d_add_emitter_keyed(second, here + Vec3{distance, 0, 0}, at_rest, range, 0, SoundEmitter::Grouped, 0, 7, 127, 0);
        int waited = 0;
        for (; waited < 60 && sound3d_emitter_handle(*second) == no_handle; ++waited) rig::retrace();
        EXPECT_EQ(waited, frames);
        sound_stop_all();
    }
}
