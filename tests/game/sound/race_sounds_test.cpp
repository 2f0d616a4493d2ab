#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/sound/numbers.h"
#include "game/sound/pools.h"
#include "game/sound/slots/voices.h"
#include "game/track/sections.h"
#include "game/vehicle/progress.h"
#include "game/vehicle/stand_in/car_sounds.h"
#include "tests/game/played.h"

#include <gmock/gmock.h>

using namespace game;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

class RaceSounds : public Played {
    std::set<s32> known;  // handles

protected:
    // Looks at each retrace, since a short sound may be over soon.
    std::vector<s32> started_within(f32 seconds, u16 pressed = 0)
    {
        std::vector<s32> sounds;
        const auto note = [&](const SoundVoice& voice) {
            if (known.insert(voice.handle).second) sounds.push_back(voice.sound_id);
        };
        const auto look = [&] {
            for_each_in<SoundVoice>(pending_voices, note);
            for_each_in<SoundVoice>(playing_voices, note);
            return false;
        };
        host.inputs[0]->buttons = pressed;
        std::ignore = pass_until(look, 0.1f);
        host.inputs[0]->buttons = 0;
        std::ignore = pass_until(look, seconds);
        return sounds;
    }
};

}

TEST_F(RaceSounds, ACarThatFallsIntoTheSeaSplashes)
{
    play([&] {
        ASSERT_TRUE(reach(state_start_screen, 10));
        race_mode = RaceMode::Obstacles;
        selected_track = obstacle_track;
        ASSERT_TRUE(begin_race(1));
        host.inputs[0]->stick_x = 1;
        std::vector<s32> sounds;
        for (s32 i = 0; i < 100 && !std::ranges::count(sounds, splash_sound); ++i) sounds = started_within(0.02f, pad_a);
        EXPECT_TRUE(std::ranges::count(sounds, splash_sound));
        EXPECT_GE(race_clock, 5) << "before that it isn't brought back, and would splash in each tick";
    });
}

TEST_F(RaceSounds, TellEachPlayerOfHisOwnLaps)
{
    play([&] {
        ASSERT_TRUE(reach(state_start_screen, 10));
        setting(Setting::ComputerCars) = 1;
        setting(Setting::Laps) = 3;
        ASSERT_TRUE(begin_race(2) && reach(state_race_runs, 5));
        std::ignore = started_within(1);
        const auto heard_after_lap = [&](s32 car) {
            do car_pass_section_gate(cars[car], race_clock);
            while (cars[car].section != track_sections->finish_section);
            std::vector<s32> sounds = started_within(0.1f);
            std::erase_if(sounds, [](s32 sound) { return sound < lap_sound || sound > finish_sound; });
            return sounds;
        };
        EXPECT_THAT(heard_after_lap(0), ElementsAre(lap_sound));
        EXPECT_THAT(heard_after_lap(1), ElementsAre(lap_sound));
        EXPECT_THAT(heard_after_lap(1), ElementsAre(last_lap_sound));
        EXPECT_THAT(heard_after_lap(2), ElementsAre()) << "the computer's";
        EXPECT_THAT(heard_after_lap(1), ElementsAre(finish_sound));
        EXPECT_THAT(heard_after_lap(0), ElementsAre(last_lap_sound));
    });
}

TEST_F(RaceSounds, CountDownAndComeBackAfterAPauseWithoutOthers)
{
    play([&] {
        ASSERT_TRUE(reach(state_start_screen, 10));
        setting(Setting::ComputerCars) = 1;
        ASSERT_TRUE(begin_race(1));
        EXPECT_THAT(started_within(4),
                    UnorderedElementsAre(engine_sound, intake_sound, engine_sound, intake_sound, countdown_three_sound,
                                         countdown_two_sound, countdown_one_sound, green_light_sound));
        EXPECT_THAT(started_within(1, pad_start), UnorderedElementsAre(pause_sound));
        EXPECT_THAT(started_within(1, pad_start),
                    UnorderedElementsAre(pause_sound, engine_sound, intake_sound, engine_sound, intake_sound));
    });
}
