#include "game/battle/shots/firing.h"
#include "game/core/clock.h"
#include "game/core/devices/controllers.h"
#include "game/core/race_rules.h"
#include "game/menus/backdrop.h"
#include "game/race/ending.h"
#include "game/race/tricks/combos.h"
#include "game/race/upwards.h"
#include "game/scene/views.h"
#include "game/sound/library/voices/volume_groups.h"
#include "game/vehicle/placement.h"
#include "game/vehicle/upwards.h"
#include "tests/game/played.h"

#include <map>

using namespace game;

namespace {

constexpr Global<s32> warning_x{0x801146F8};
constexpr Global<Vec3[4]> directions_back{0x80155178};  // from a car to its camera, in the last picture

s32 picture_start;
s32 picture_place() { return view_pictures[0]->vertices[0].s; }

void fade_out()
{
    players[1].battle_flags = battle_translucent;
    players[1].translucent_alpha = 255;
    players[1].translucent_time = players[1].fade_time = 2;
    players[1].fade_state = 1;
}

bool turn_over_forwards()
{
    cars[1].world_position = {0, 60, -420};
    cars[1].velocity = {};
    cars[1].angular_velocity = {-5, 0, 0};
    return trick_scores[1].count(Trick::FrontFlip) > 0;
}

constexpr struct {
    RaceMode mode;
    const char* what;
    void (*begin)();
    bool (*is_over)();
} in_races[] = {
    {RaceMode::Single, "a rival finds his pace", [] { cars[1].speed_pace = 0.9f; }, [] { return cars[1].speed_pace > 0.95f; }},
    {RaceMode::Single, "a camera swings behind its car", [] { directions_back[0] = players[0].orientation.right; },
     [] { return dot(directions_back[0], players[0].orientation.forward) < -0.95f; }},
    {RaceMode::Single, "the music fades behind the finish", [] { players[0].finished = cars[0].hidden = 1; },
     [] { return synth::volume_group(synth::music_master).first.level < synth::full_level / 2; }},
    {RaceMode::Tricks, "a higher factor is told", [] { trick_scores[0].multiplier_steps = 1; },
     [] { return trick_scores[0].multiplier_steps == 0; }},
    {RaceMode::Tricks, "a front flip counts", [] {}, turn_over_forwards},
    {RaceMode::Battle, "a point is told", [] { post_mode_player_event(0, 1, 1); }, [] { return players[0].score == 1; }},
    {RaceMode::Battle, "a hidden car is seen when it fires", [] { players[1].flash_frames = battle::frames_of_flash; },
     [] { return players[1].flash_frames == 0; }},
    {RaceMode::Battle, "a car becomes translucent", fade_out, [] { return players[1].translucent_alpha < 64; }},
    {RaceMode::Battle, "a camera rises above a wreck", [] { cars[2].wrecked = 1; },
     [] { return views[2].camera.position.y - players[2].position.y > 12; }},
};

class FrameRates : public Played {
protected:
    void plug_in(bool plugged_in)
    {
        host.connected[0].connected_device = plugged_in ? ConnectedDevice::Controller : ConnectedDevice::None;
        EXPECT_TRUE(pass_until([=] { return bool(controllers[0].connected) == plugged_in; }, 1));
    }

    [[nodiscard]] bool enter(RaceMode mode)
    {
        if (!reach(state_start_screen, 10)) return false;
        race_mode = mode;
        selected_track = mode == RaceMode::Battle ? first_battle_track : mode == RaceMode::Tricks ? first_trick_track : 0;
        for (s32 player = 0; player < 3; ++player) car_teams[player] = player;
        return begin_race(mode == RaceMode::Single ? 1 : 3) && pass_until([] { return race_clock > 5; }, 10);
    }
};

}

// The console draws 30 pictures a second, and counts many things by them.
TEST_F(FrameRates, EverythingTakesAsLongAsOnTheConsole)
{
    std::map<std::string, f32> on_console;
    play([&] {
        const auto time = [&](const char* what, void (*begin)(), bool (*is_over)()) {
            begin();
            const u32 first = pacing->retraces;
            EXPECT_TRUE(pass_until(is_over, 5)) << what;
            const f32 seconds = f32(pacing->retraces - first) / f32(retraces_per_second());
            const f32 expected = on_console.try_emplace(what, seconds).first->second;
            EXPECT_NEAR(seconds, expected, 1.0f / 30 + expected / 5) << what;
        };
        for (const u32 rate : {30, 60, 144}) {
            SCOPED_TRACE(rate);
            set_frame_rate(rate);
            ASSERT_TRUE(walk_to(state_main_menu));
            pass(0.1f);
            time(
                "the picture behind a menu moves", [] { picture_start = picture_place(); },
                [] { return (picture_place() - picture_start) % (32 * view_image->width) >= 32; });
            plug_in(false);
            time("a line warns of a missing controller", [] {}, [] { return warning_x < 290; });
            plug_in(true);
            press(pad_b);
            for (const RaceMode mode : {RaceMode::Single, RaceMode::Tricks, RaceMode::Battle}) {
                ASSERT_TRUE(enter(mode));
                for (const auto& [where, what, begin, is_over] : in_races)
                    if (where == mode) time(what, begin, is_over);
                race_end_request = 1;
                ASSERT_TRUE(pass_until([] { return state_flags & (state_results | state_race_menu); }, 10));
                leave_results();
            }
        }
    });
}
