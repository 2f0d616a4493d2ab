/*
 * Plays whole races in the running game, from the menus to the results, and checks cars, cameras,
 * sounds, records and memory on the way. A test hands its steps to play, and within them passes
 * time until a condition holds, while a simple driver steers by the points of the track's first
 * lane. Most tests settle at the start screen first, which also gives the free memory to compare
 * with after a race. What has to outlast the program is checked by a restart that keeps only the
 * pak.
 */
#include "game/core/clock.h"
#include "game/core/data/files.h"
#include "game/core/data/heap.h"
#include "game/core/data/resources.h"
#include "game/core/extras.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/frontend/modes.h"
#include "game/frontend/race_options/options.h"
#include "game/frontend/records/state.h"
#include "game/menus/pause_box.h"
#include "game/race/cameras/follow.h"
#include "game/race/cameras/onlookers.h"
#include "game/race/course/objects.h"
#include "game/race/ending.h"
#include "game/race/start.h"
#include "game/race/upwards.h"
#include "game/results/best_times.h"
#include "game/results/results.h"
#include "game/saves/awards.h"
#include "game/saves/ghost_files.h"
#include "game/saves/profiles/profile_choices.h"
#include "game/saves/profiles/profile_files.h"
#include "game/saves/records.h"
#include "game/scene/particles.h"
#include "game/scene/stand_in/billboards.h"
#include "game/sound/library/voices/voice_update.h"
#include "game/sound/library/voices/volume_groups.h"
#include "game/sound/pools.h"
#include "game/sound/slots/voices.h"
#include "game/track/sections.h"
#include "game/vehicle/car_sounds.h"
#include "game/vehicle/physics/car_body.h"
#include "game/vehicle/progress.h"
#include "game/vehicle/simulation.h"
#include "tests/game/played.h"
#include "tests/game/saves/with_paks.h"

#include <gmock/gmock.h>

#include <cmath>
#include <map>
#include <random>
#include <regex>
#include <set>

using namespace game;
using namespace game::frontend;
using testing::ElementsAre;

namespace {

// Follows the first lane with the stick and two buttons, as a player would. The more daring, the later he brakes.
HostInput drive(s32 number, f32 daring)
{
    const CarRecord& car = cars[number];
    const TrackPointList& lane = track_lanes[0];
    // Points beyond the last one wrap round to the start of the lane.
    const auto way_to = [&](s32 point) { return lane.points[point % lane.point_count].place() - car.world_position; };
    // All points are searched each time, so the driver finds his way again after a reset or a
    // wreck.
    s32 nearest = 0;
    for (s32 point = 1; point < lane.point_count; ++point)
        if (vec3_length(way_to(point)) < vec3_length(way_to(nearest))) nearest = point;

    // He aims two points ahead, seen from the car: x is to the side and z ahead.
    const Vec3 aim = into_axes(way_to(nearest + 2), car.orientation);
    // With a daring of 0.9 he brakes above 90 where the lane says 100; with 1.5, only above 150.
    const bool is_too_fast = car.speed > daring * f32(lane.points[(nearest + 1) % lane.point_count].speed);
    // The cube root strengthens small corrections: an angle of 0.1 gives 0.3 and then a stick of
    // 0.67. From a third of a radian on the stick is fully over.
    return {.buttons = is_too_fast ? pad_b : pad_a,
            .stick_x = std::cbrt(std::clamp(3 * std::atan2(aim.x, aim.z), -1.0f, 1.0f))};
}

// Its axes are square and right-handed, and from outside it sees its car near the middle.
testing::AssertionResult camera_is_sound(s32 view)
{
    const PlayerRecord& player = players[views[view].player];
    const auto& [axes, position] = views[view].camera;
    // Lengths of the two axes, the right angle between them, and whether right times up gives
    // forward, which a mirrored set of axes would fail.
    const f32 errors[] = {dot(axes.right, axes.right) - 1, dot(axes.up, axes.up) - 1, dot(axes.right, axes.up),
                          vec3_length(cross(axes.right, axes.up) - axes.forward)};
    const Vec3 way = player.position - position;
    // The modes up to the cockpit sit on the car, where the direction to it says nothing, so only
    // the distance is checked.
    const bool rides = player.camera_mode <= CameraMode::Cockpit;
    // From outside, the car has to be within about 32 degrees of the line of sight, whose cosine
    // is 0.85. An error that isn't a number fails the first comparison too.
    if (std::ranges::all_of(errors, [](f32 error) { return std::abs(error) < 0.01f; }) &&
        (rides ? vec3_length(way) < 6 : dot(way, axes.forward) > 0.85f * vec3_length(way)))
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "view " << view << ", mode " << s32(CameraMode(player.camera_mode)) << ", at "
                                       << f32(race_clock);
}

u32 count_free_memory()
{
    u32 size = 0;
    // Adds up the free blocks, whatever their sizes, so the sum shows a leak but not how scattered
    // the memory is.
    for (Ptr<HeapBlock> block = heap_list->first; block; block = block->next) size += block->in_use ? 0 : block->size;
    return size;
}

class WholeRace : public Played {
protected:
    // The driver's share of the lane's speeds, which a test may change between races or before it
    // calls for another drive.
    f32 daring = 0.9f;
    // Counts the restarts, to give each its own folder for the paks.
    s32 starts = 0;

    // Returns how much memory is free there.
    u32 settle_at_start_screen(f32 most_seconds)
    {
        // A race may end in the results or in the race menu, depending on its kind; from both the
        // way leads on to the start screen.
        const auto is_over = [] { return state_flags & (state_start_screen | state_results | state_race_menu); };
        EXPECT_TRUE(pass_until(is_over, most_seconds));
        if (state_flags != state_start_screen) leave_results();
        // Memory is counted a little after the arrival rather than in the very frame of it.
        pass(0.2f);
        return count_free_memory();
    }

    bool drive_until(const std::function<bool()>& condition, f32 most_seconds)
    {
        // The inputs are set before the condition is asked. A condition may therefore replace what
        // the driver chose, as the tests do in which some players stand still.
        const auto step = [&] {
            for (s32 player = 0; player < view_count; ++player) host.inputs[player] = drive(player, daring);
            return condition();
        };
        const bool reached = pass_until(step, most_seconds);
        // Everybody lets go at the end, or the last input would stay held through whatever the
        // test does next.
        for (s32 player = 0; player < view_count; ++player) host.inputs[player].emplace();
        return reached;
    }

    void choose_in_pause(PauseItem item, s32 port)
    {
        press(pad_start, port);
        ASSERT_EQ(open_menu_box(), MenuBox::Pause);
        // The cursor is set directly, so that callers needn't know where in the menu the item
        // stands.
        race_menu_cursor = item;
        press(pad_a, port);
    }

    using ChosenOption = std::tuple<race_options::Option, Setting, s8>;

    // By the menus, up to its green light.
    void choose_race(RaceMode mode, const std::vector<ChosenOption>& options)
    {
        ASSERT_TRUE(walk_to(state_race_kinds));
        while (modes::selected != s32(mode)) press(pad_down);
        ASSERT_TRUE(walk_to(state_race_options));
        // Each option is found by going down and each value by going left, so both must be
        // reachable that way or the loop doesn't end.
        for (const auto& [option, which, value] : options) {
            while (race_options::chosen_option() != option) press(pad_down);
            while (setting(which) != value) press(pad_left);
        }
        ASSERT_TRUE(walk_to(state_race_load));
        ASSERT_TRUE(reach(state_race_runs, 10));
    }

    // With 0:00 for each time.
    static std::string results_on_screen()
    {
        // Times differ from drive to drive, while names, places and dashes for missing times stay
        // comparable: "1:02.5" becomes "0:00".
        return std::regex_replace(words_on_screen(), std::regex("[0-9]+:[0-9.]+"), "0:00");
    }

    // What the paks hold is there again.
    void restart()
    {
        // Saving goes on in the background, and a copy made earlier could miss the last change.
        EXPECT_TRUE(base::finish_saving(std::chrono::seconds(10)));
        // The path has to be taken before the teardown and the new folder change where the paks
        // are.
        const base::Path pak = pak_file(0);
        TearDown();
        SetUp();
        miravon::pak_folder /= std::to_string(++starts);  // where the console has none in its memory
        std::filesystem::create_directory(miravon::pak_folder);
        std::filesystem::copy(pak, miravon::pak_folder);
    }

    bool drive_to_results(f32 most_seconds)
    {
        // Some kinds of race end in the race menu without showing results first.
        return drive_until([] { return state_flags & (state_results | state_race_menu); }, most_seconds);
    }
};

}

TEST_F(WholeRace, FromTheStartScreenToTheFinishAndBack)
{
    play([&] {
        settle_at_start_screen(10);
        ASSERT_TRUE(walk_to(state_race_options));
        setting(Setting::Laps) = 2;
        ASSERT_TRUE(walk_to(state_race_load));
        ASSERT_TRUE(reach(state_countdown, 1));
        ASSERT_EQ(car_count, most_cars);
        pass(0.3f);
        EXPECT_LT(vec3_length(views[0].camera.position - players[0].position), 90) << "the camera flies in from nearby";

        std::vector<s32> countdown;
        const Vec3 grid_place = players[0].position;
        // Notes each number once, when it first appears, and leaves out the zero that follows the
        // last.
        const auto count_down = [&] {
            const s32 value = start_countdown_value;
            if (value > 0 && (countdown.empty() || countdown.back() != value)) countdown.push_back(value);
            return state_flags == state_race_runs;
        };
        ASSERT_TRUE(drive_until(count_down, 4));
        EXPECT_THAT(countdown, ElementsAre(4, 3, 2, 1));
        // The clock runs below zero during the countdown and reaches zero at the green light.
        EXPECT_NEAR(race_clock, 0, 0.1);
        // The driver holds the accelerator throughout the countdown, so only the start itself can
        // be holding the car.
        EXPECT_LT(vec3_length(players[0].position - grid_place), 1) << "nobody starts before the green light";
        // Places count from zero, and the player starts behind all the others.
        EXPECT_EQ(players[0].race_position, most_cars - 1);

        f32 furthest = 0;
        const auto race = [&] {
            EXPECT_TRUE(camera_is_sound(0));
            // Distance may fall back a little, but a car that loses more than 60 has been counted
            // wrongly or set back too far.
            EXPECT_GT(players[0].race_distance, furthest - 60);
            furthest = std::max(furthest, players[0].race_distance);
            // A failed check ends the drive too, instead of being repeated in each picture until
            // the time is up.
            return state_flags == state_results || HasFailure();
        };
        ASSERT_TRUE(drive_until(race, 150));
        const PlayerRecord& player = players[0];
        EXPECT_EQ(cars[0].laps_done, 2);
        EXPECT_EQ(result_laps[0], 2);
        // The laps must add up to the finish time, so no time is lost between them.
        EXPECT_NEAR(lap_times[0][0] + lap_times[0][1], player.finish_time, 1e-3);
        EXPECT_NEAR(furthest, 2 * lap_length, 30);
        // The way really driven may differ from the lap's length, as the driver cuts corners and
        // swerves; a fifth of a lap is allowed for that.
        EXPECT_NEAR(player.trip_distance, 2 * lap_length, 0.2 * lap_length);
        EXPECT_LE(cars[0].speed, 5);
        // A rival still on the track isn't before the player, and neither is the player himself,
        // since his time isn't less than his own. The count is thus his place from zero.
        const auto is_before = [&](const PlayerRecord& other) {
            return other.finished && other.finish_time < player.finish_time;
        };
        EXPECT_EQ(player.race_position, std::ranges::count_if(players, is_before));

        settle_at_start_screen(5);
    });
}

TEST_F(WholeRace, FitsIntoAConsoleWithoutTheMemoryExpansion)
{
    const auto race = [&] {
        settle_at_start_screen(10);
        ASSERT_TRUE(walk_to(state_race_options));
        setting(Setting::Laps) = 1;
        ASSERT_TRUE(walk_to(state_race_load));
        ASSERT_TRUE(reach(state_race_runs, 10));
        ASSERT_EQ(car_count, most_cars);
        EXPECT_TRUE(scene_objects->active);
        ASSERT_TRUE(drive_until([] { return race_clock > 6; }, 10));
        // A wreck and the return from it have to fit into the small memory as well.
        cars[0].wrecked = 1;
        pass(4);
        ASSERT_TRUE(drive_to_results(80));
        EXPECT_EQ(cars[0].laps_done, 1);
    };
    // The routine belongs to an overlay that isn't loaded in these races, so a call would run into
    // whatever is there instead.
    const Instead absent(battle::reset_ground_marks, [](u8*, zarn_context*) { ADD_FAILURE() << "its overlay isn't loaded"; });
    play(
        [&] {
            race();
            // Taken after a first race, so that what is loaded once and stays doesn't look like a
            // leak.
            const u32 free_memory = settle_at_start_screen(5);
            race();
            EXPECT_EQ(settle_at_start_screen(5), free_memory);
            ASSERT_TRUE(reach(state_demo_race, 6));
            pass(1);
            EXPECT_FALSE(scene_objects->active) << "it has no room for them";
        },
        4 << 20);
}

TEST_F(WholeRace, OnlyWhoDrivesWellStandsInTheListsOfTheDemonstration)
{
    play([&] {
        const auto race = [&](const std::function<bool()>& drive_to_end) {
            settle_at_start_screen(10);
            setting(Setting::Laps) = 1;
            ASSERT_TRUE(begin_race(1));
            ASSERT_TRUE(drive_to_end());
        };
        race([&] {
            // He must be passed by time alone here, since drive_until would steer for him.
            host.inputs[0]->buttons = pad_a;  // and he never steers
            return pass_until([] { return state_flags == state_results; }, 80);
        });
        EXPECT_EQ(players[0].race_position, most_cars - 1);
        // His slow laps mustn't enter any of the lists.
        for (s32 list = 0; list < ranked_lists; ++list) EXPECT_THAT(shown_times(list).setters, testing::Each(nobody));
        host.inputs[0]->buttons = 0;

        daring = 1.5f;
        race([&] { return drive_to_results(60); });
        const ShownTimes shown = shown_times(best_laps);
        // If he isn't in the list, the search ends behind it and the place equals ranked_places,
        // which fails as well. A place above zero means that somebody in the list is still faster.
        const auto place = std::ranges::find(shown.setters, 0) - shown.setters;
        EXPECT_TRUE(place > 0 && place < ranked_places) << place;
    });
}

TEST_F(WholeRace, WhoeverCrossesTheLineBehindTheWinnerHasFinishedToo)
{
    play([&] {
        settle_at_start_screen(10);
        setting(Setting::Laps) = 1;
        ASSERT_TRUE(begin_race(1));
        ASSERT_TRUE(reach(state_race_runs, 4));
        daring = 1.5f;
        std::vector<s32> crossed;
        // The last known section of each car.
        std::array<s32, most_cars> sections{};
        const auto note_crossings = [&] {
            // The section number falls only where the lap begins anew, say from 40 to 0. As all
            // start from zero here, a car's first look counts for nothing.
            for (s32 car = 0; car < car_count; ++car)
                if (const s32 section = cars[car].section; std::exchange(sections[car], section) > section)
                    crossed.push_back(car);
            return state_flags & state_results;
        };
        ASSERT_TRUE(drive_until(note_crossings, 60));
        // At least two others must have come in, or the order would show little.
        ASSERT_GT(crossed.size(), 2u);
        // The order in which cars crossed the line has to be the order of their places, counted
        // from zero.
        for (std::size_t place = 0; place < crossed.size(); ++place) EXPECT_EQ(players[crossed[place]].race_position, place);
    });
}

TEST_F(WholeRace, ALapTakesTheSameTimeAtEveryFrameRate)
{
    play([&] {
        std::vector<f32> times;
        std::set<u32> free_memory;
        settle_at_start_screen(10);
        for (const u32 rate : {30, 60, 144}) {
            set_frame_rate(rate);
            setting(Setting::Laps) = 1;
            // Without rivals nobody gets in the way, so the laps differ only by the frame rate.
            setting(Setting::ComputerCars) = 0;
            ASSERT_TRUE(begin_race(1));
            ASSERT_TRUE(reach(state_race_runs, 4));
            ASSERT_TRUE(drive_until([] { return players[0].finished != 0; }, 80));
            // The game's timer and the race clock count separately and must agree on how long the
            // race took.
            EXPECT_NEAR(clock_timer_seconds, players[0].finish_time, 0.1) << "by the console's own clock, at " << rate;
            times.push_back(players[0].finish_time);
            ASSERT_TRUE(drive_to_results(20));
            free_memory.insert(settle_at_start_screen(5));
        }
        EXPECT_EQ(free_memory.size(), 1u) << "no race leaves anything behind";
        // All three times are compared with the one at 30 pictures a second.
        EXPECT_THAT(times, testing::Each(testing::FloatNear(times[0], 0.1f)));
    });
}

// More of them than the 60 ticks a second in which cars move.
TEST_F(WholeRace, PicturesShowEvenStepsAndDontChangeTheWayOfACar)
{
    std::vector<std::vector<Vec3>> ways;
    play([&] {
        settle_at_start_screen(10);
        setting(Setting::ComputerCars) = 0;
        for (const u32 rate : {60, 144}) {
            set_frame_rate(rate);
            ASSERT_TRUE(begin_race(1));
            // Both runs begin to record at the same tick, well into the countdown or the start, so
            // that their entries can be compared.
            ASSERT_TRUE(drive_until([] { return race_ticks == 120; }, 6));
            // The first 120 entries stay empty in both runs; thus an index is a tick.
            std::vector<Vec3>& way = ways.emplace_back(120);
            Vec3 car = players[0].position, camera = views[0].camera.position;
            f32 last_step = 0;
            while (race_ticks < 400) {
                host.inputs[0] = drive(0, daring);
                if (race_ticks == 330) host.inputs[0]->buttons = pad_c_up;  // which puts the car back
                pass_retrace();
                // The exchange keeps this picture's place for the next one while giving back the
                // last.
                const f32 step = vec3_length(players[0].position - std::exchange(car, players[0].position));
                const f32 of_camera = vec3_length(views[0].camera.position - std::exchange(camera, views[0].camera.position));
                // Even steps are asked for only up to tick 160; the comparison of the two ways
                // goes on to the end.
                if (last_step > 0 && race_ticks < 160) {
                    EXPECT_NEAR(step, last_step, 0.1f * last_step);
                    // The camera has to move along with the car, or the car would seem to shake in
                    // the picture.
                    EXPECT_NEAR(of_camera, step, 0.1f * step);
                }
                last_step = step;
                // Adds an entry for each tick since the last picture and nothing if there was
                // none. At 144 pictures a second many show the same tick.
                way.resize(race_ticks, cars[0].shown_position);  // as others on the track see it
            }
            race_end_request = 1;
            settle_at_start_screen(5);
        }
    });
    // The places must be equal to the last bit, not just close.
    for (std::size_t tick = 0; tick < ways[0].size(); ++tick) ASSERT_EQ(vec3_length(ways[0][tick] - ways[1][tick]), 0) << tick;
}

TEST_F(WholeRace, LateRetracesCostTheCarsNoTime)
{
    play([&] {
        settle_at_start_screen(10);
        ASSERT_TRUE(begin_race(1));
        ASSERT_TRUE(reach(state_race_runs, 4));
        // How far the retraces are ahead of the ticks. It stays the same if each retrace is made
        // up for by one tick.
        const u32 lead = retrace_count - u32(race_ticks);
        // Forty retraces in ten bunches, as when the host is held up.
        for (s32 i = 0; i < 10; ++i) pass_retraces_at_once(4);
        EXPECT_EQ(retrace_count - u32(race_ticks), lead);
    });
}

TEST_F(WholeRace, AMirroredOneLeavesTheMenusAsTheyWere)
{
    play([&] {
        settle_at_start_screen(10);
        setting(Setting::Direction) = 1;
        ASSERT_TRUE(begin_race(1));
        EXPECT_TRUE(track_mirror_flag);
        race_end_request = 1;
        settle_at_start_screen(10);
        // The panels are used by the menus, so a mirrored race must not leave them turned round.
        const Resource panels = resource_find(file::front_end_panels, Storage::Any);
        ASSERT_TRUE(panels);
        EXPECT_FALSE(panels->mirrored);
    });
}

TEST_F(WholeRace, EachPlayerHasAViewAndStepsThroughItsCameras)
{
    using enum CameraMode;
    play([&] {
        for (const s32 count : {2, 3, 4}) {
            settle_at_start_screen(10);
            ASSERT_TRUE(begin_race(count));
            ASSERT_EQ(view_count, count);
            // The last player's camera still flies in when the race begins, and gives way to the
            // chase camera before the clock shows 2.
            EXPECT_EQ(players[count - 1].camera_mode, FlyIn);
            ASSERT_TRUE(drive_until([] { return race_clock > 2; }, 6));

            std::map<CameraMode, f32> distances;
            // The order in which one button leads through the modes, starting from Chase and
            // coming back to it.
            for (const CameraMode mode : {ChaseNear, Bumper, Cockpit, Chase}) {
                press(pad_l, count - 1);
                distances[mode] = vec3_length(views[count - 1].camera.position - players[count - 1].position);
                // Only the camera of the player who pressed may change; all others stay in Chase.
                for (s32 view = 0; view < count; ++view) {
                    EXPECT_EQ(views[view].player, view);
                    EXPECT_EQ(players[view].camera_mode, view == count - 1 ? mode : Chase);
                    EXPECT_TRUE(camera_is_sound(view));
                }
            }
            // The far chase camera stands about 7 further back than the near one.
            EXPECT_NEAR(distances[Chase] - distances[ChaseNear], 7, 2);
            race_end_request = 1;
        }
    });
}

TEST_F(WholeRace, TheCameraComesBackAfterAWreckAndInTheNextRace)
{
    play([&] {
        settle_at_start_screen(10);
        ASSERT_TRUE(begin_race(1));
        ASSERT_TRUE(drive_until([] { return race_clock > 6; }, 10));
        // One step from Chase to ChaseNear, the choice that has to survive both the wreck and the
        // next race.
        press(pad_l);
        cars[0].wrecked = 1;
        pass(1);
        // Pressed while the car is being put back, when it mustn't change the camera or the choice
        // to return to.
        press(pad_l);
        EXPECT_EQ(players[0].camera_mode, CameraMode::Reset);
        EXPECT_TRUE(camera_is_sound(0));
        EXPECT_EQ(player_inputs[0].resets, 1);
        pass(3);
        // After the reset the camera goes back to what he had chosen, not to the default.
        EXPECT_EQ(players[0].camera_mode, CameraMode::ChaseNear);

        race_end_request = 1;
        settle_at_start_screen(10);
        ASSERT_TRUE(begin_race(1));
        pass(4);
        EXPECT_EQ(players[0].camera_mode, CameraMode::ChaseNear);
        // The choice of camera is carried into the next race, but the count of resets begins anew.
        EXPECT_EQ(player_inputs[0].resets, 0);

        // As a mod lets the race go on without him.
        state_flags = state_results;
        // No button is pressed in the three seconds that follow, so the car's speed must come from
        // the game's own driving.
        start_race(true, false);
        state_flags = state_race_runs;
        pass(3);
        EXPECT_GT(cars[0].speed, 20);
    });
}

TEST_F(WholeRace, OnlyACarThatComesBackIsMended)
{
    play([&] {
        // A reference, so the lambdas below see the state as it is in each picture.
        const PlayerRecord& rival = players[3];
        settle_at_start_screen(10);
        for (const u32 rate : {30, 60, 144})
            for (const bool is_final : {false, true}) {
                SCOPED_TRACE(testing::Message() << (is_final ? "final at " : "at ") << rate);
                set_frame_rate(rate);
                setting(Setting::FinalWrecks) = is_final;
                ASSERT_TRUE(begin_race(1));
                ASSERT_TRUE(pass_until([] { return race_clock > 6; }, 10));
                cars[3].wrecked = 1;
                // The wreck is set in the car's record and has to show up in the player's state
                // within a few pictures.
                const auto is_shown_as_wreck = [&] { return (rival.state & car_is_wreck) != 0; };
                ASSERT_TRUE(pass_until(is_shown_as_wreck, 0.2f));
                // If wrecks are final, the whole five seconds pass without the blinking of a car
                // that has come back.
                EXPECT_EQ(pass_until([&] { return rival.state & car_blinks; }, 5), !is_final);
                // A car that returned has been mended, while one that stays out must go on looking
                // like a wreck.
                EXPECT_EQ(is_shown_as_wreck(), is_final);
                race_end_request = 1;
                settle_at_start_screen(5);
            }
    });
}

// At 80 miles an hour it raises more than half of what there is room for.
TEST_F(WholeRace, NoTyreSmokeOvertakesTheCarThatRaisesIt)
{
    constexpr f32 to_its_nose = 6;
    play([&] {
        settle_at_start_screen(10);
        setting(Setting::ComputerCars) = 0;
        ASSERT_TRUE(begin_race(1));
        daring = 2;
        // 80 miles an hour are 80 * 5280 / 3600 = 117.3 feet a second.
        ASSERT_TRUE(drive_until([] { return cars[0].speed > 117; }, 12));
        // Full lock at full speed, to make the tyres smoke as much as they can.
        host.inputs[0] = {.buttons = pad_a, .stick_x = 1};
        s32 most_puffs = 0;
        const auto watch = [&] {
            s32 puffs = 0;
            // Walks the list of live particles, counting them on the way.
            for (auto puff = particles->active.as<Particle>(); puff; puff = puff->next, ++puffs) {
                const Vec3 offset = drifted_place(*puff) - players[0].position;
                // Measured along the line of sight, this is how far a puff is ahead of the car's
                // middle.
                EXPECT_LT(dot(offset, views[0].camera.rotation.forward), to_its_nose);
            }
            most_puffs = std::max(most_puffs, puffs);
            return HasFailure();
        };
        // The watch ends early only when a check has failed, so running out of time is the good
        // case.
        EXPECT_FALSE(pass_until(watch, 2.5f));
        EXPECT_GT(most_puffs, particle_room.size() / 2);
        // If every place were taken, the limit might have hidden smoke that was missing.
        EXPECT_LT(most_puffs, particle_room.size()) << "the newest would find no room";
    });
}

TEST_F(WholeRace, TheObstacleCourseCanBeDrivenAndEndsWhenTheLastPlayerHasArrived)
{
    // The first player waits this many seconds after the green light, so the second is sure to
    // win.
    constexpr f32 lead = 8;
    play([&] {
        settle_at_start_screen(10);
        race_mode = RaceMode::Obstacles;
        selected_track = obstacle_track;
        ASSERT_TRUE(begin_race(2));
        const auto hear = [&](const SoundVoice& voice) { EXPECT_NE(voice.sound_id, warning_sound) << "nobody is late"; };
        const auto race = [&] {
            // Undoes what the driver has just chosen for the first player.
            if (race_clock < lead) host.inputs[0].emplace();
            for_each_in<SoundVoice>(playing_voices, hear);
            // The race goes on until both are in, though the winner arrives some 8 seconds
            // earlier.
            return players[0].finished && players[1].finished;
        };
        ASSERT_TRUE(drive_until(race, 80));
        // Static because the replacement below is a plain function that can't capture.
        static std::set<std::string> winners;
        const Instead telling(draw_text_wrapped, [](u8*, zarn_context* call) {
            // The stack holds the arguments from the fifth on, beginning at 0x10, so 0x18 is the
            // place of the seventh.
            const std::string text = get(Ptr<Text>(u32(call->r[reg::sp]) + 0x18)[0]);
            if (text.ends_with("wins!")) winners.insert(text);
        });
        ASSERT_TRUE(reach(state_race_menu, 10));
        // A set with one element shows that no other winner was announced, not even for a single
        // frame.
        EXPECT_THAT(winners, ElementsAre("Player 2 wins!")) << "before the players are ranked, nobody has won";
        EXPECT_EQ(result_laps[0], 1);
        EXPECT_EQ(result_laps[1], 1);
        // The late start has to be found again in the finish times, give or take 2 seconds of
        // driving.
        EXPECT_NEAR(players[0].finish_time - players[1].finish_time, lead, 2);
    });
}

TEST_F(WholeRace, AnyPlayerCanPauseGoOnRestartAndLeave)
{
    play([&] {
        settle_at_start_screen(10);
        std::set<u32> free_memory;
        for (const s32 count : {1, 2, 4}) {
            // The last of the players does it all, so the menu can't be relying on the first
            // controller.
            const s32 port = count - 1;
            ASSERT_TRUE(begin_race(count));
            pass(0.5f);
            const Vec3 grid_place = players[port].position;
            // The amount during the first run of the race, with which the one after a restart is
            // compared.
            const u32 free_in_race = count_free_memory();
            ASSERT_TRUE(drive_until([] { return race_clock > 3; }, 8));

            press(pad_start, port);
            // Both clocks must stand still during the pause: that of the race and that of the
            // game's timer.
            const f32 clock = race_clock, time_left = game_clock_remaining();
            const Vec3 place = cars[port].world_position;
            pass(1);
            EXPECT_EQ(race_menu_player, port);
            EXPECT_EQ(race_clock, clock);
            EXPECT_EQ(game_clock_remaining(), time_left);
            EXPECT_EQ(vec3_length(cars[port].world_position - place), 0);
            press(pad_start, port);
            // The press that closes the menu lasts about 0.2 seconds, which is all that may have
            // been added to the clock.
            EXPECT_NEAR(race_clock, clock + 0.2f, 0.1) << "it goes on where it stood";
            EXPECT_NEAR(game_clock_remaining(), time_left - 0.2f, 0.1);

            // The race is younger than 15 seconds, so the restart comes without a question.
            choose_in_pause(PauseItem::Restart, port);
            ASSERT_TRUE(reach(state_countdown, 1));
            pass(0.5f);
            EXPECT_LT(vec3_length(players[port].position - grid_place), 1);
            EXPECT_EQ(count_free_memory(), free_in_race);
            // The second restart comes while the car is moving fast, and the leaving that follows
            // falls into the countdown.
            ASSERT_TRUE(drive_until([=] { return race_clock > 3 && cars[port].speed > 20; }, 8));

            choose_in_pause(PauseItem::Restart, port);
            ASSERT_TRUE(reach(state_countdown, 1));
            choose_in_pause(PauseItem::Leave, port);
            free_memory.insert(settle_at_start_screen(1));
        }
        // The number of players mustn't make a difference to what is left in memory either.
        EXPECT_EQ(free_memory.size(), 1u);
    });
}

TEST_F(WholeRace, CanBeRestartedInItsLastFrame)
{
    play([&] {
        settle_at_start_screen(10);
        set_frame_rate(60);
        setting(Setting::Laps) = 1;
        ASSERT_TRUE(begin_race(1));
        ASSERT_TRUE(drive_until([] { return race_finished != 0; }, 80));
        // Each pause ends for a single frame.
        const auto hold_for_a_frame = [&](u16 button) {
            host.inputs[0]->buttons = button;
            pass_retrace();
        };
        // Braking and pausing take turns until the finished race has let the car come nearly to
        // rest while the menu is open. That leaves the race a single frame from its end.
        while (open_menu_box() == MenuBox::None || !race_finished || cars[0].speed > 5) {
            hold_for_a_frame(pad_b);
            hold_for_a_frame(pad_start);
            ASSERT_EQ(state_flags, state_race_runs);
        }
        host.inputs[0]->buttons = 0;
        race_menu_cursor = PauseItem::Restart;
        // The race is older than 15 seconds, so a question comes first: right goes from No to Yes.
        press_each({pad_a, pad_right, pad_a});
        ASSERT_TRUE(reach(state_countdown, 1));
        choose_in_pause(PauseItem::Leave, 0);
        settle_at_start_screen(1);
        // The end that was due before the restart mustn't come back in the next race.
        ASSERT_TRUE(begin_race(1));
    });
}

TEST_F(WholeRace, RivalsWhoHaveArrivedAreNoLongerHeardNorWaitedFor)
{
    constexpr Global<f32> last_lane_review{0x80154190};
    // A car out of the race counts as arrived, whatever its place.
    const auto has_arrived = [](s32 car) { return players[car].race_state == RaceState::OutOfRace; };
    play([&] {
        settle_at_start_screen(10);
        setting(Setting::Laps) = 1;
        ASSERT_TRUE(begin_race(1));
        // The conditions add up as numbers, so this waits until at least two of the four have
        // arrived.
        ASSERT_TRUE(pass_until([&] { return has_arrived(1) + has_arrived(2) + has_arrived(3) + has_arrived(4) > 1; }, 80));
        pass(1.5f);
        // The lanes go on being reviewed at least every 1.2 seconds, though some cars no longer
        // take part.
        EXPECT_LT(race_clock - last_lane_review, 1.2f);
        // Pausing silences the cars and resuming starts their sounds again, which is where an
        // arrived car could be started by mistake.
        press_each({pad_start, pad_start});
        for (s32 car = 0; car < most_cars; ++car) EXPECT_EQ(car_sounds_started[car], !has_arrived(car)) << car;
    });
}

TEST_F(WholeRace, WingsThatComeInAtTheEndAreNotHeardAfterIt)
{
    constexpr s32 motor = 61;
    play([&] {
        settle_at_start_screen(10);
        choose_race(RaceMode::Tricks, {});
        // A slight curve at full speed leads him off the ground.
        host.inputs[0] = {.buttons = pad_a, .stick_x = 0.3f};
        // Wings are let out in the air, so he must have left the ground with the front wheel by
        // more than 5.
        ASSERT_TRUE(pass_until([&] { return cars[0].clearance[FrontLeft] > 5; }, 60));
        host.inputs[0]->buttons = pad_z;
        ASSERT_TRUE(pass_until([] { return cars[0].wing_sound != no_sound; }, 1));
        // The sound of the moving wings has ended in the car's record before he leaves the race.
        ASSERT_TRUE(pass_until([] { return cars[0].wing_sound == no_sound; }, 1));
        host.inputs[0]->buttons = 0;
        choose_in_pause(PauseItem::Leave, 0);
        ASSERT_TRUE(reach(state_race_menu, 5));
        // The voices themselves are searched, as one could play on without any car knowing of it.
        for_each_in<SoundVoice>(playing_voices, [&](const SoundVoice& voice) { EXPECT_NE(voice.sound_id, motor); });
    });
}

// The music that plays in the menus counts too.
TEST_F(WholeRace, PausedRestartedAndLeftAtAnyMomentEndsAndLeavesNothingBehind)
{
    using enum RaceMode;
    // Any of these means that the race is over and can't be paused any more.
    constexpr u32 over = state_race_end | state_results | state_race_menu | state_start_screen;
    // A fixed seed, so that a failure comes again at the same moment.
    std::mt19937 random{1};
    const auto below = [&](u32 limit) { return s32(random() % limit); };
    const auto hold_for_frames = [&](u16 button, s32 frames) {
        host.inputs[0]->buttons = button;
        // Beyond 60 retraces a second three are taken for a frame; below, as many as one picture
        // lasts.
        const s32 retraces = retraces_per_second() > 60 ? 3 : s32(retraces_per_picture());  // in which controllers are read
        for (s32 left = frames * retraces; left > 0; --left) pass_retrace();
    };
    const auto choose = [&](PauseItem item) {
        hold_for_frames(pad_start, 1);
        // The race may have ended in the meantime, and then Start has opened no pause.
        if (open_menu_box() != MenuBox::Pause) return;
        race_menu_cursor = item;
        hold_for_frames(pad_a, 1);
        hold_for_frames(0, 1);
        // Each item has its own sign of success: the countdown, the end, or a race that goes on.
        const u32 wanted = item == PauseItem::Restart ? state_countdown : item == PauseItem::Leave ? over : race_states;
        EXPECT_TRUE(pass_until([=] { return open_menu_box() == MenuBox::None && state_flags & wanted; }, 1)) << s32(item);
    };
    play([&] {
        // What is in use after each race; equal entries fall together.
        std::set<std::array<s64, 4>> left_behind;
        settle_at_start_screen(10);
        for (const u32 rate : {30, 60, 144})
            for (const RaceMode mode : {Single, Practice, Ghost, Tricks, Obstacles, Battle}) {
                SCOPED_TRACE(testing::Message() << "mode " << s32(mode) << " at " << rate);
                set_frame_rate(rate);
                ASSERT_TRUE(walk_to(state_main_menu));
                // A ghost race has one player and a battle two, while the others take one or two
                // at random.
                connect(mode == Ghost ? 1 : mode == Battle ? 2 : 1 + below(2));
                choose_race(mode, {});
                // Between 0 and 19 sixtieths of a second, so that the end falls before, into or
                // after one of the pauses.
                game_clock_start_timer(f32(below(20)) / 60);  // the race's time is nearly up
                for (s32 pauses = 0; pauses < 12 && !(state_flags & over); ++pauses) {
                    // One time in twelve he restarts, otherwise he goes on.
                    choose(below(12) ? PauseItem::Resume : PauseItem::Restart);
                    hold_for_frames(0, below(4));
                }
                if (!(state_flags & over)) choose(PauseItem::Leave);
                // Back to one player, so that what the start screen holds can be compared between
                // races with one and with two.
                player_count = 1;
                settle_at_start_screen(5);
                left_behind.insert(things_in_use());
            }
        // Three rates with six kinds each make 18 races, and all of them must leave the same
        // behind.
        EXPECT_EQ(left_behind.size(), 1u);
    });
}

TEST_F(WholeRace, ALeadIsAnnouncedOnceWhileItLasts)
{
    constexpr Global<f32> announced_at{0x80152018};
    play([&] {
        settle_at_start_screen(10);
        setting(Setting::ComputerCars) = 0;
        ASSERT_TRUE(begin_race(1));
        // Alone on the track, he leads from the start, and the announcement is noted once the
        // clock runs.
        EXPECT_TRUE(pass_until([&] { return announced_at != 0 && race_clock > 0; }, 5));
        pass(8);
        // He still leads after 8 seconds, but the note has been cleared and not been set again.
        EXPECT_EQ(announced_at, 0);
    });
}

// Only the cartridge's own code and mods ask for these.
TEST_F(WholeRace, CamerasThatNoPlayerChoosesFollowTheCarToo)
{
    play([&] {
        settle_at_start_screen(10);
        ASSERT_TRUE(begin_race(1));
        pass(4);
        PlayerRecord& player = players[0];
        const auto watch = [&](f32 seconds) {
            // The end is fixed before the drive and copied into the condition.
            const f32 end = race_clock + seconds;
            ASSERT_TRUE(drive_until([=] { return race_clock > end; }, seconds + 1));
            EXPECT_TRUE(camera_is_sound(0));
        };
        // Measured anew at each call, in the axes of the world.
        const auto offset = [&] { return views[0].camera.position - player.position; };

        set_camera_mode(player, CameraMode::WorldFollow);
        watch(1);
        // This camera keeps its distance in the world's axes, whichever way the car turns.
        EXPECT_LT(vec3_length(offset() - Vec3{0, 3.25f, -16}), 0.01);

        set_camera_mode(player, CameraMode::TrackTravel);
        // The travel has a step to begin with, which has to be taken once after the mode is set.
        camera_track_travel(CameraStep::Begin, player, {0, 0, 0}, player.orientation);
        watch(2);
        const Vec3 travelled = views[0].camera.position - track_lanes[0].points[0].place();
        // It starts from the lane's first point and covers about 120 a second, so 240 in two.
        EXPECT_NEAR(vec3_length(travelled), 240, 40);

        car_orbit_state[0] = Orbit::Circles;
        watch(1);
        const Vec3 circling = offset();
        watch(3);
        // After half a turn the sideways parts cancel each other and the heights add up: 2 * 10.25
        // = 20.5.
        EXPECT_LT(vec3_length(offset() + circling - Vec3{0, 20.5f, 0}), 2) << "half a turn";
        watch(4);
        const Vec3 holding = offset();
        watch(1);
        // The circling has ended by now, and the camera keeps its place beside the car.
        EXPECT_LT(vec3_length(offset() - holding), 0.01);
    });
}

TEST_F(WholeRace, TheDemonstrationShowsEachTrackWithChangingCameras)
{
    using enum CameraMode;
    play([&] {
        const u32 free_memory = settle_at_start_screen(10);
        std::vector<s32> tracks;
        std::set<CameraMode> modes;
        for (s32 round = 0; round < 6; ++round) {
            ASSERT_TRUE(reach(state_demo_race, 6));
            pass(0.5f);
            // The track is read while the race runs, since the next demonstration selects another.
            tracks.push_back(selected_track);
            // The first two rounds run for their full time; the others are cut to 10 seconds.
            if (round > 1) game_clock_start_timer(10);
            const auto watch = [&] {
                if (state_flags != state_demo_race) return true;
                modes.insert(players[views[0].player].camera_mode);
                EXPECT_TRUE(camera_is_sound(0));
                return HasFailure();
            };
            ASSERT_TRUE(pass_until(watch, 30));
            // After the track with number 5 the boot screen comes again, otherwise the start
            // screen.
            EXPECT_EQ(state_flags, selected_track == 5 ? state_boot_screen : state_start_screen);
            // Every car has to have driven, not just the one in the picture.
            for (const PlayerRecord& player : players) EXPECT_GT(player.trip_distance, 200);
            EXPECT_EQ(settle_at_start_screen(10), free_memory);
        }
        // The row starts at track 1 and wraps to 0 after 5.
        EXPECT_THAT(tracks, ElementsAre(1, 2, 3, 4, 5, 0));
        EXPECT_THAT(modes, testing::IsSupersetOf({Bumper, Cockpit, Trackside, Front}));

        ASSERT_TRUE(reach(state_demo_race, 6));
        pass(1);
        press(pad_b);
        EXPECT_EQ(state_flags, state_start_screen);
    });
}

TEST_F(WholeRace, ADemonstrationThatEndsWhileItLoadsLeavesNothingBehind)
{
    play([&] {
        const u32 free_memory = settle_at_start_screen(10);
        for (s32 frames = 0; frames < 4; ++frames) {
            ASSERT_TRUE(reach(state_demo_race, 6));
            // Breaks off after 0, 2, 4 and 6 retraces, each time a little further into the
            // loading.
            for (s32 retraces = 2 * frames; retraces > 0; --retraces) pass_retrace();
            game_clock_start_timer(0);
            EXPECT_EQ(settle_at_start_screen(10), free_memory) << frames;
        }
        // Leaves the demonstration by a request from outside instead of by its timer.
        for (const u32 state : {state_start_screen, state_boot_screen, state_start_screen}) {
            ASSERT_TRUE(reach(state_demo_race, 40));
            pass(1);
            requested_state_flags = state;  // as a mod may
            pass(0.1f);
        }
        // Two computer cars and the player make three. After so many broken-off demonstrations an
        // ordinary race must still begin with the chosen number and be drivable.
        setting(Setting::ComputerCars) = 2;
        ASSERT_TRUE(begin_race(1));
        EXPECT_EQ(car_count, 3);
        ASSERT_TRUE(drive_until([] { return players[0].race_distance > 300; }, 15));
    });
}

// As an evening goes, by the menus alone.
TEST_F(WholeRace, RecordsAndSettingsOutlastTheNextRaces)
{
    std::vector<std::string> listed;  // those who have beaten one of the made-up drivers
    const auto race = [&](const std::vector<u16>& keys_for_name) {
        ASSERT_TRUE(walk_to(state_race_options));
        while (race_options::chosen_option() != race_options::Laps) press(pad_down);
        while (setting(Setting::Laps) > 2) press(pad_left);
        ASSERT_TRUE(walk_to(state_race_load));
        ASSERT_TRUE(drive_to_results(200));
        pass(0.2f);
        // The page for names has to appear exactly when the caller expects a lap good enough for
        // the list.
        ASSERT_EQ(results_page == ResultsPage::Names, !keys_for_name.empty());
        press_each(keys_for_name);
        ASSERT_EQ(results_page, ResultsPage::BestTimes);
        // The bars on both sides keep "H" from being found in "HH".
        for (const std::string& name : listed) EXPECT_THAT(words_on_screen(), testing::HasSubstr("|" + name + "|"));
        press_each({pad_a, pad_up, pad_a});
        ASSERT_TRUE(reach(state_main_menu, 5));
        pass(0.5f);
    };
    const auto best_laps_of_everybody = [&] {
        press_each({pad_down, pad_a, pad_a, pad_down});
        while (records::pages[0] != records::FirstTimesPage) press(pad_right);
        const std::string words = results_on_screen();
        // Goes back to the item of the main menu from which it came, so that the next call can
        // press the same keys.
        press_each({pad_b, pad_b, pad_up});
        // Cuts off all that comes before the last list of best laps.
        return words.substr(words.rfind("Best laps"));
    };
    play([&] {
        settle_at_start_screen(10);
        ASSERT_TRUE(walk_to(state_race_load));
        ASSERT_TRUE(reach(state_race_runs, 10));
        // A race that is left without a finished lap must not write anything into the lists.
        choose_in_pause(PauseItem::Leave, 0);
        settle_at_start_screen(5);
        ASSERT_TRUE(walk_to(state_main_menu));
        EXPECT_EQ(best_laps_of_everybody(), "Best laps|-|-|-|-|-|");
        daring = 0.7f;
        race({});
        // One entry for each of the two laps, though they were too slow for a name to be asked
        // for.
        EXPECT_EQ(best_laps_of_everybody(), "Best laps|0:00|0:00|-|-|-|");
        daring = 1.5f;
        listed = {"H"};
        // One step down from A is H, which means seven letters to a row.
        race({pad_down, pad_a, pad_start});
        // Two races of two laps have filled four of the five places.
        EXPECT_EQ(best_laps_of_everybody(), "Best laps|0:00|0:00|0:00|0:00|-|");
        listed = {"H", "Player 1"};
        race({pad_b, pad_start});  // who enters no name
        // Changes a setting from the main menu, to see whether the next race keeps it.
        press_each({pad_down, pad_down, pad_a, pad_right, pad_b, pad_up, pad_up});
        // A copy, because the settings themselves may change during the race.
        const std::vector<s8> chosen(settings.begin(), settings.begin() + general_settings);
        listed = {"H", "Player 1", "HH"};
        race({pad_down, pad_a, pad_a, pad_start});
        EXPECT_THAT(std::span(settings.begin(), general_settings), testing::ElementsAreArray(chosen));
    });
}

// By the menus alone. Wherever the program ends, the next start finds what the pak holds there.
TEST_F(WholeRace, AnEveningIsKeptAtEachOfItsSteps)
{
    const auto evening = [&](const std::function<void()>& steps) {
        // Each evening ends with a restart, so the next one knows only what the pak has kept.
        play([&] { settle_at_start_screen(10), steps(); });
        restart();
    };
    // Takes away the bracketed part at the start of each line and leaves what a player would
    // recognise.
    const auto kept = [] { return std::regex_replace(notes_on_disk(0), std::regex("\\[.*\\] "), ""); };
    const auto enter = [&](const std::vector<u16>& keys_for_profile) {
        ASSERT_TRUE(walk_to(state_profiles));
        press_each(keys_for_profile);
        ASSERT_TRUE(reach(state_race_kinds, 1));
    };
    const auto go_to_main_menu = [&] {
        // From the kinds of race two steps back lead to the main menu; from a race the way goes by
        // the start screen.
        if (state_flags == state_race_kinds) press_each({pad_b, pad_b});
        else settle_at_start_screen(5), press(pad_start);
        ASSERT_TRUE(reach(state_main_menu, 2));
    };
    const auto turn_down_effects = [&] { press_each({pad_down, pad_down, pad_down, pad_a, pad_left, pad_b}); };
    const auto race = [&] { choose_race(RaceMode::Single, {{race_options::Laps, Setting::Laps, 1}}); };
    const auto finish = [&] { ASSERT_TRUE(drive_to_results(200)), pass(0.1f); };

    evening([&] {
        enter({pad_down, pad_down, pad_a, pad_a, pad_start, pad_a});  // a new one, named A
        // The profile is on the pak as soon as it is named, before any race.
        EXPECT_EQ(kept(), "A, 3 laps\n");
        go_to_main_menu();
        turn_down_effects();
        EXPECT_EQ(kept(), "A, 3 laps, effects 9\n");
    });
    evening([&] {
        enter({pad_a});  // a guest
        race();
        choose_in_pause(PauseItem::Leave, 0);
        go_to_main_menu();
        enter({pad_down, pad_down, pad_a});
        // The guest has just driven with one lap, and neither that nor choosing A again may change
        // A's own 3 laps.
        EXPECT_EQ(kept(), "A, 3 laps, effects 9\n");
        race();
        // The number of laps is written when the race begins, not when it ends.
        EXPECT_EQ(kept(), "A, 1 laps, effects 9\n");
        choose_in_pause(PauseItem::Sound, 0);
        press_each({pad_up, pad_left});
        // Written at once from within the pause, while the race is still open.
        EXPECT_EQ(kept(), "A, 1 laps, effects 9, mono\n");
        press_each({pad_b, pad_b});
        finish();
        EXPECT_EQ(kept(), "A, 1 laps, effects 9, mono, races 1\n");
    });
    evening([&] {
        // Sound settings are in force before anybody has chosen a profile.
        EXPECT_TRUE(synth::mono_output);
        // An effect volume of 9 out of 10 is 0.9 of the full level.
        EXPECT_NEAR(f32(synth::volume_group(synth::effect_master).first.level) / synth::full_level, 0.9, 0.01);
        const std::string a = kept();
        enter({pad_down, pad_down, pad_down, pad_a, pad_right, pad_a, pad_start, pad_a});  // a new one, named B
        // The new profile takes over the sound that is set at the moment, but begins with 3 laps
        // rather than A's 1.
        EXPECT_EQ(kept(), a + "B, 3 laps, effects 9, mono\n");
        choose_race(RaceMode::Series, {});
        finish();
        EXPECT_EQ(kept(), a + "B, 3 laps, effects 9, mono, races 1, of a series 1\n");
        go_to_main_menu();
        turn_down_effects();
        // B's volume goes down from 9 to 8, while A's line must stay as it was.
        EXPECT_EQ(kept(), a + "B, 3 laps, effects 8, mono, races 1, of a series 1\n");
        race();
        choose_in_pause(PauseItem::Controls, 0);
        press_each({pad_left, pad_b});
        EXPECT_EQ(kept(), a + "B, 1 laps, effects 8, mono, throttle on the stick, races 1, of a series 1\n");
    });
    evening([&] {
        // Choosing a profile has to bring its own volume, whoever played before.
        const auto volume_of = [&](const std::vector<u16>& keys_for_profile) {
            enter(keys_for_profile);
            go_to_main_menu();
            return s32(setting(Setting::EffectVolume));
        };
        EXPECT_EQ(volume_of({pad_down, pad_down, pad_a}), 9) << "A's";
        EXPECT_EQ(volume_of({pad_down, pad_down, pad_down, pad_a}), 8) << "B's";
    });
}

TEST_F(WholeRace, AGhostIsSavedAndAfterANewStartDrivesTheSameRace)
{
    const auto begin_ghost_race = [&](const std::vector<u16>& keys_for_profile) {
        constexpr u8 unearned_gears = 2;  // chosen while another extra offered all parts
        ASSERT_TRUE(walk_to(state_profiles));
        press_each(keys_for_profile);
        ASSERT_EQ(state_flags, state_race_kinds);
        // Set after the profile is chosen, as if the choice had been made earlier.
        set_class_byte2(player_inputs[0].save_profile, unearned_gears);
        while (modes::selected != s32(RaceMode::Ghost)) press(pad_down);
        ASSERT_TRUE(walk_to(state_race_load));
        ASSERT_TRUE(reach(state_countdown, 2));
    };
    // Looks into the live records, so it shows the values of the moment; listed holds a copy for
    // later.
    const std::span<const f32> best_times = course_record_ram[0].times[best_ghost_races];
    std::vector<f32> listed;
    f32 time = 0;
    // Lets a ghost be saved whenever the pak has a note. The usual hook is put back after the
    // drive.
    const auto usual_hook = std::exchange(dravik::ghost_save_eligible_hook, [](bool, bool has_note) { return has_note; });
    play([&] {
        settle_at_start_screen(10);
        players_never_wreck = 1, tyre_option = all_terrain_tyres;  // extras, which are off at the next start
        all_parts_open = 0;
        begin_ghost_race({pad_down, pad_down, pad_a, pad_a, pad_start, pad_a});  // a new one, named A
        // The unearned choice must not have entered the race.
        ASSERT_EQ(player_inputs[0].transmission, 0);
        // Four stretches of half a second each during the countdown, which have to appear in the
        // saved inputs as they were pressed.
        for (const HostInput input : {HostInput{}, {.buttons = pad_a, .stick_x = 1}, {.buttons = pad_b, .stick_x = -1}, {}}) {
            host.inputs[0] = input;
            pass(0.5f);
        }
        ASSERT_TRUE(drive_to_results(150));
        time = players[0].finish_time;
        pass(0.2f);
        ASSERT_EQ(results_page, ResultsPage::Ghost);
        press_each({pad_down, pad_a, pad_down, pad_a});
        EXPECT_EQ(results_page, ResultsPage::BestTimes);
        listed.assign(best_times.begin(), best_times.end());
    });
    dravik::ghost_save_eligible_hook = usual_hook;
    const std::string seconds = std::to_string(std::lround(time));
    // The note ends with the four inputs from the countdown: the stick fully to one side is 127,
    // to the other -127.
    EXPECT_THAT(notes_on_disk(0), testing::EndsWith("A1F] A, " + seconds + " s, 0/00, 127/f0, -127/0f, 0/00\n"));

    restart();
    play([&] {
        const u32 free_memory = settle_at_start_screen(10);
        // The time has gone to the pak and come back without being rounded.
        EXPECT_EQ(best_times[0], time);
        begin_ghost_race({pad_down, pad_down, pad_a});
        EXPECT_THAT(best_times, testing::ElementsAreArray(listed)) << "whoever was faster still is";
        // The player and the ghost, without computer cars.
        ASSERT_EQ(car_count, 2);
        press_each({pad_start, pad_start});
        EXPECT_TRUE(car_sounds_started[0] && !car_sounds_started[1]) << "a ghost makes no sound, nor does it wait to be heard";

        // The second controller moves the view to the ghost.
        host.connected[1].connected_device = ConnectedDevice::Controller;
        // Both hold the accelerator, but only the first controller drives a car.
        for (s32 port = 0; port < 2; ++port) host.inputs[port] = {.buttons = pad_a};
        pass(5);
        cars[0].wrecked = 1;
        pass(0.2f);
        press(pad_b, 1);
        EXPECT_EQ(views[0].player, 1);
        pass(2);
        // The place at which the car is drawn, compared with where its player record says it is.
        const Vec3 shown = node_get_transform(Node{s16(players[0].node)})->position;
        EXPECT_LT(vec3_length(shown - players[0].position), 1) << "the player's own car drives on";
        ASSERT_TRUE(pass_until([] { return players[1].finished != 0; }, 150));
        // The ghost must repeat the race to the thousandth, though the extras that were on then
        // are off now.
        EXPECT_NEAR(players[1].finish_time, time, 1e-3);
        EXPECT_TRUE(players[0].camera_mode == CameraMode::Chase) << "the wreck's camera went with it";

        host.inputs[0]->buttons = 0;
        choose_in_pause(PauseItem::Restart, 0);
        press_each({pad_right, pad_a});
        ASSERT_TRUE(reach(state_countdown, 1));
        // A restart brings the view back from the ghost to the player.
        EXPECT_EQ(views[0].player, 0);
        race_end_request = 1;
        settle_at_start_screen(10);
        // The profile stays open after a race, so it has to be given back before memory is
        // compared.
        pak_file_release(player_inputs[0].save_profile);
        // The rest may differ by the head of one block, as free memory can be divided differently.
        EXPECT_NEAR(count_free_memory(), free_memory, sizeof(HeapBlock));
    });
}

// The ghosts are the player's own races of before.
TEST_F(WholeRace, AGhostRaceEndsForWhoeverWinsLosesOrLeaves)
{
    const auto race = [&](f32 how_daring, const std::function<bool()>& race_to_end, const std::string& results) {
        // The first race is begun below, each later one by the last keys of the race before.
        ASSERT_TRUE(reach(state_countdown, 5));
        daring = how_daring;
        ASSERT_TRUE(race_to_end());
        while (state_flags == state_results) press(pad_start);
        EXPECT_THAT(results_on_screen(), testing::HasSubstr(results + "|Lap times|"));
        // Starts the same kind of race again, now with one more ghost.
        press_each({pad_down, pad_a});  // once more
    };
    const auto finish = [&] { return drive_until([] { return players[0].finished != 0; }, 150) && drive_to_results(10); };
    const auto leave = [&] {
        // After 20 seconds leaving asks for an answer, which the keys below give.
        if (!drive_until([] { return race_clock > 20; }, 25)) return false;
        // Three steps up from the first item are the rumble paks, the same item as five steps
        // down.
        press_each({pad_start, pad_up, pad_up, pad_up, pad_a});
        EXPECT_THAT(words_on_screen(), testing::Not(testing::HasSubstr("No rumble pak|No rumble pak"))) << "ghosts need none";
        // Back in the pause the cursor is still on the rumble paks, and two steps down is the item
        // that leaves.
        press_each({pad_b, pad_down, pad_down, pad_a, pad_right, pad_a});
        return reach(state_results, 1);
    };
    play([&] {
        settle_at_start_screen(10);
        ASSERT_TRUE(walk_to(state_race_kinds));
        while (modes::selected != s32(RaceMode::Ghost)) press(pad_down);
        ASSERT_TRUE(walk_to(state_race_load));
        // Nobody has driven before, so there is no rival and no place.
        race(0.9f, finish, "|Best lap|Player 1|0:00|0:00");
        // He wins against his first drive. The rival has no finish time, since the race ended
        // before it came in.
        race(1.5f, finish, "|Place|Player 1|0:00|0:00|1st|Rival|-|0:00|2nd");
        // Slower than both of his earlier drives, he comes in third, and this drive still joins
        // the ghosts.
        race(0.8f, finish, "|Place|Rival|0:00|0:00|1st|Rival|0:00|0:00|2nd|Player 1|0:00|0:00|3rd");
        // Three ghosts by now. Nobody has finished, and the player who left is put last.
        race(0.8f, leave, "|Place|Rival|-|-|1st|Rival|-|-|2nd|Rival|-|-|3rd|Player 1|-|-|4th");
    });
}

// The first player drives, the others stand where they were.
TEST_F(WholeRace, EveryKindOfRaceEndsAndListsAllWhoTookPart)
{
    using enum RaceMode;
    using namespace race_options;
    // Later than the 400 seconds for which a race is driven, so it has to end by itself.
    constexpr f32 never = 1000;
    // Where left_at is a real time, the race is left through the pause when its clock passes that;
    // the results show dashes for times that are missing.
    const struct {
        RaceMode mode;
        s32 players;
        f32 left_at;
        std::vector<ChosenOption> options;
        std::string results;
    } races[] = {
        {Single, 1, never, {{Laps, Setting::Laps, 1}}, "|Place|Player 1|0:00|0:00|6th|Lap times|"},
        {Single, 2, 50, {{Laps, Setting::Laps, 1}}, "|Place|Player 1|0:00|0:00|5th|Player 2|-|-|6th|Lap times|"},
        {Practice, 2, 20, {}, "|Results|Other track|"},
        {Series, 1, never, {}, "|Place|Player 1|0:00|0:00|6th|Lap times|Go on with the series|"},
        {Series, 1, 20, {}, "|Best lap|Player 1|-|-|Lap times|Main menu|"},
        {Tricks, 4, never, {{TrickMinutes, Setting::TrickMinutes, 1}}, "|Player 1|0|0|Player 2|0|0|Player 3|0|0|Player 4|0|0|"},
        {Obstacles, 1, never, {}, "|Best lap|Player 1|0:00|0:00|Lap times|"},
        {Obstacles, 2, never, {}, "|Place|Player 1|0:00|0:00|1st|Player 2|-|-|2nd|Lap times|"},
        {Battle, 2, 20, {}, "|Wrecks|Player 1|0|0|Player 2|0|0|Details|"},
        {Battle,
         4,
         never,
         {{GoalOfBattle, Setting::BattleGoal, 1}, {BattleMinutes, Setting::BattleMinutes, 1}},
         "|Wrecks|Player 1|0|0|Player 2|0|0|Player 3|0|0|Player 4|0|0|Details|"},
    };
    play([&] {
        for (const auto& race : races) {
            SCOPED_TRACE(testing::Message() << "mode " << s32(race.mode) << ", " << race.players << " players");
            ASSERT_TRUE(walk_to(state_main_menu));
            connect(race.players);
            choose_race(race.mode, race.options);
            const auto is_over = [&] {
                // Takes the other players' inputs back after the driver has set them for
                // everybody.
                for (s32 player = 1; player < race.players; ++player) host.inputs[player].emplace();
                return race_clock > race.left_at || state_flags & (state_results | state_race_menu);
            };
            ASSERT_TRUE(drive_until(is_over, 400));
            // Still running means that it is to be left: one step up wraps to the last item, and
            // right answers Yes.
            if (state_flags == state_race_runs) press_each({pad_start, pad_up, pad_a, pad_right, pad_a});
            ASSERT_TRUE(pass_until([] { return state_flags & (state_results | state_race_menu); }, 1));
            // The players press in turn, since each may have a page of his own to confirm.
            for (s32 player = 0; state_flags == state_results; ++player) press(pad_start, player % race.players);
            EXPECT_THAT(results_on_screen(), testing::HasSubstr(race.results));
            // The next race connects its own number of players, and the menus in between are
            // walked by one.
            player_count = 1;
            leave_results();
        }
    });
}

TEST_F(WholeRace, TricksEndWithTheLastWreckThoughItHappensInTheAir)
{
    using namespace race_options;
    play([&] {
        settle_at_start_screen(10);
        // Two wrecks end the race, so the second is the one that counts.
        choose_race(RaceMode::Tricks,
                    {{GoalOfTricks, Setting::TrickGoal, s8(TrickGoal::Wrecks)}, {TrickWrecks, Setting::TrickWrecks, 2}});
        host.inputs[0] = {.buttons = pad_a, .stick_x = 0.3f};
        ASSERT_TRUE(pass_until([] { return race_finished != 0; }, 60));
        // The race is finished while he is still above the ground, so it didn't wait for a
        // landing.
        EXPECT_GT(cars[0].clearance[FrontLeft], 5);
        // From there it must still find its way to the menu and not hang in the finished race.
        EXPECT_TRUE(reach(state_race_menu, 5));
    });
}
