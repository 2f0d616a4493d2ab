#include "game/race/route_tracking.h"
#include "game/race/snapshot.h"
#include "game/race/update.h"
#include "tests/game/loaded_game.h"
#include "tests/game/vehicle/race.h"

namespace game {

extern Routine<void()> default_race_update;

}

using namespace bare_race;

namespace {

class Following : public LoadedGame {
    const Instead stop{osStopThread, do_nothing}, start{osStartThread, do_nothing};
    const Instead quiet{start_car_sounds, do_nothing};

protected:
    void SetUp() override
    {
        LoadedGame::SetUp();
        build_track(cartridge::tracks()[0]);
        line_up(1, 0);
    }

    static CarRecord& car() { return cars[0]; }
    static PlayerRecord& player() { return players[0]; }
    static Vec3 point(s32 number) { return track_routes->main_points[number].place(); }

    static f32 distance_at(const Vec3& place)
    {
        car().world_position = place;
        update_car_route_tracking();
        return player().race_distance;
    }
};

}

TEST_F(Following, ACarHasComeAsFarAsItsSectionAllows)
{
    const s32 gate = track_sections->sections[2].main_point;
    car().section = 2;
    car().next_section = 3;
    car().laps_done = 1;
    const f32 expected = lap_length + main_route_distance(0, gate + 3);
    const Vec3 ahead = (point(gate + 4) - point(gate + 3)) * 0.25f;
    EXPECT_NEAR(distance_at(point(gate + 3) + ahead), expected + vec3_length(ahead), 0.5) << "far from its last point";
    EXPECT_NEAR(distance_at(point(gate + 3)), expected, 0.5);

    const s32 beyond = track_sections->sections[4].main_point;
    EXPECT_NEAR(distance_at(point(beyond)), expected, 0.5) << "a short cut past a gate brings nothing";
    EXPECT_NEAR(player().route_point, beyond, 2);
    EXPECT_EQ(player().main_point, gate + 3);
}

TEST_F(Following, AGateCountsForWhoComesThroughHoweverSeldomHeIsSeen)
{
    race_laps = 3;
    track_sections->finish_section = 1;
    pacing->race_time = 30;
    scheduler->race_step = 1.1f;
    const TrackSection& gate = track_sections->sections[1];
    const Vec3 ahead = gate.direction, aside{ahead.z, 0, -ahead.x};
    const struct {
        const char* what;
        Vec2 from, to;  // aside of the gate and ahead of it
        f32 time;
    } cases[] = {{"through it", {0, -100}, {0, 120}, 29.4f},
                 {"past it", {120, -100}, {120, 5}, 0},
                 {"brought back to it", {200, -1}, {0, 2}, 29.27f},
                 {"brought back before it", {100, 30}, {0, -100}, 0}};
    for (const auto& [what, from, to, time] : cases) {
        const auto place = [&](Vec2 at) { player().position = gate.position + aside * at.x + ahead * at.y; };
        car().section = car().gate_side = car().laps_done = 0;
        car().next_section = 1;
        lap_times[0][0] = 0;
        place(from);
        record_start_positions();
        default_race_update();
        place(to);
        default_race_update();
        EXPECT_NEAR(lap_times[0][0], time, 0.01) << what;
    }
}

TEST_F(Following, ABranchCountsFromWhereItComesBack)
{
    TrackBranch& branch = *Ptr<TrackBranch>(free_memory);
    branch.kind = TrackBranch::Open;
    branch.end_link_route = main_route;
    branch.end_link_point = 5;
    branch.point_count = 8;
    branch.points = Ptr<RoutePoint>(free_memory + 16);
    for (s32 i = 0; i < 8; ++i) branch.points[i].x = 9000 + 100 * i;
    track_routes->branches = address_of(branch);
    track_routes->branch_count = 1;

    EXPECT_NEAR(distance_at({9210, 0, 0}), main_route_distance(0, 5), 0.01);
    distance_at({9490, 0, 0});
    EXPECT_EQ(player().route, 0);
    EXPECT_EQ(player().route_point, 5);
}

TEST_F(Following, TheBodyLeansAgainstWhatMovesTheCar)
{
    const struct {
        Vec3 force;
        f32 nose, right_side;  // how far they rise
    } cases[] = {{{0, 0, 900}, 0, 0}, {{0, 0, 2500}, 0.025f, 0}, {{0, 0, -9000}, -0.05f, 0}, {{2000, 0, 0}, 0, 0.025f}};
    for (const auto& [force, nose, right_side] : cases) {
        for (Vec3& wheel : car().wheel_force) wheel = force * 0.25f;
        for (s32 frame = 0; frame < 100; ++frame) sync_car_render_states();
        EXPECT_NEAR(dot(player().body_orientation.forward, player().orientation.up), nose, 1e-3);
        EXPECT_NEAR(dot(player().body_orientation.right, player().orientation.up), right_side, 1e-3);
    }
}

TEST_F(Following, ASkidGrowsWithTheSlipAndFadesWithoutIt)
{
    constexpr s32 rear_spin = 3;
    const u32 smokes = wheel_raises_smoke[rear_spin], marks = wheel_marks[rear_spin];
    const struct {
        f32 slip;  // of each rear wheel
        s16 ground;
        f32 skid;
        u32 state;
    } frames[] = {{2, ground_plain, 0, 0},
                  {10, ground_plain, 0.5f, smokes},
                  {-15, ground_plain, 0.625f, smokes | marks},
                  {0, ground_plain, 0.5f, smokes | marks},
                  {900, ground_plain, 1, smokes | marks},
                  {900, ground_none, 0, 0}};
    for (const auto& [slip, ground, skid, state] : frames) {
        car().wheel[RearLeft].spin_slip = car().wheel[RearRight].spin_slip = slip;
        std::ranges::fill(car().ground_look, ground);
        sync_car_render_states();
        EXPECT_EQ(car().skid[rear_spin], skid);
        EXPECT_EQ(player().state, state) << slip;
    }
}
