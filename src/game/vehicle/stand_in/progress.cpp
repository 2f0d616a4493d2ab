// Gates, laps and places. The race's flow relies on a car being marked as finished, and the results on the players' lap times.

#include "game/vehicle/stand_in/progress.h"

#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/library/maths.h"
#include "game/track/sections.h"
#include "game/vehicle/car_update.h"
#include "game/vehicle/drivers/pace.h"
#include "game/vehicle/drivers/recording.h"
#include "game/vehicle/physics/car_body.h"
#include "game/vehicle/progress.h"
#include "game/vehicle/slots.h"
#include "game/vehicle/stand_in/car_sounds.h"

#include <algorithm>
#include <tuple>

namespace game {

constexpr f32 lap_flash_seconds = 6.0f;
constexpr f32 seconds_after_finish = 2.0f;

static bool laps_count() { return race_mode != RaceMode::Practice && !races_in_arena(); }

s32 nearest_allowed_point(const CarRecord& car, const Vec3& place)
{
    s32 first = 0, end = track_routes->main_point_count, nearest = 0;
    if (laps_count()) {
        first = track_sections->sections[car.section].main_point;
        // The next gate's point belongs to both sections: which one a car is in at the gate depends on the pictures' rate.
        nearest = track_sections->sections[car.next_section].main_point;
        if (car.next_section > car.section) end = nearest;
    }
    const auto distance = [&](s32 point) { return vec3_length(track_routes->main_points[point].place() - place); };
    for (s32 point = first; point < end; ++point)
        if (distance(point) < distance(nearest)) nearest = point;
    return nearest;
}

GAME_STAND_IN(0x800D2458, void, record_lap_time)(s32 player, f32 time)
{
    lap_flash_timer[player] = lap_flash_seconds;
    lap_flash_time[player] = time - lap_start_time[player];
    lap_start_time[player] = time;
}

GAME_STAND_IN(0x800D2128, void, split_time_digits)(f32 seconds, Ptr<u8> digits, u8 format)
{
    const s32 whole = std::max(truncate(seconds), 0), hundredths = std::max(truncate(seconds * 100.0f), 0);
    const s32 limited = std::min(whole, 999);
    const auto write = [&](std::initializer_list<s32> values) {
        for (const s32 value : values) *digits = value % 10, ++digits;
    };
    if (format == 'f') write({whole / 600, whole / 60, whole / 10 % 6, whole, hundredths / 10, hundredths, 0});
    if (format == 'c') write({limited / 100, limited / 10, limited});
}

static void time_lap(s32 player, s32 lap, f32 time)
{
    if (lap == 0) lap_start_time[player] = 0.0f;
    record_lap_time(player, time);
    const f32 seconds = lap_flash_time[player];
    if (lap == 0 || seconds < best_lap_times[player]) best_lap_times[player] = seconds;
    if (lap >= most_laps) return;
    lap_times[player][lap] = seconds;
    result_laps[player] = lap + 1;
}

static bool all_players_have_arrived()
{
    for (s32 player = 0; player < player_count; ++player) {
        const s32 car = player_inputs[player].car;
        if (!is_ghost(car) && cars[car].laps_done < race_laps) return false;
    }
    return true;
}

static void count_lap(CarRecord& car, f32 time)
{
    PlayerRecord& player = players[car.index];
    if (player.input) time_lap(car.index, car.laps_done, time);
    car.laps_done += 1;
    sound_lap(car);
    laps_left = std::min<s32>(laps_left, race_laps - car.laps_done);
    if (car.laps_done < race_laps) return;

    player.race_state = RaceState::Retires;
    car_retire_start(car.index, time);

    // These races end only when their clock runs out.
    const bool is_timed = race_mode == RaceMode::Ghost || race_mode == RaceMode::Obstacles;
    if (is_timed && player.input && !is_ghost(car.index) && all_players_have_arrived()) {
        game_clock_add_time(seconds_after_finish - game_clock_remaining());  // what fades goes by the time since its start
        time_left_shown = 0;  // or it would warn who has just arrived that his time runs out
    }
}

GAME_STAND_IN(0x800D24C8, void, car_pass_section_gate)(CarRecord& car, f32 time)
{
    car.section = car.next_section;
    car.next_section = track_sections->next(car.section);
    const bool races = car.laps_done < race_laps && !players[car.index].finished && !race_was_cut_short;
    if (car.section == track_sections->finish_section && laps_count() && races) count_lap(car, time);
}

// The lower, the better. Whoever has driven all laps is before all who haven't.
static std::tuple<bool, f32, s32> standing_of(s32 car)
{
    const PlayerRecord& player = players[car];
    const bool arrived = player.race_state != RaceState::Races && cars[car].laps_done >= race_laps;
    return {!arrived, arrived ? player.finish_time : -player.race_distance, car};
}

GAME_STAND_IN(0x800D1AB0, void, compute_race_positions)()
{
    for (s32 i = 0; i < active_car_count; ++i) {
        const s32 car = cars[i].index;
        s32 better = 0;
        for (s32 j = 0; j < active_car_count; ++j) better += standing_of(cars[j].index) < standing_of(car);
        players[car].race_position = better;
    }
}

GAME_STAND_IN(0x800CF69C, void, update_cars_track_progress)()
{
    for (s32 i = 0; i < active_car_count; ++i) {
        const CarRecord& car = cars[cars[i].index];
        PlayerRecord& player = players[car.index];
        if (!laps_count())
            player.main_point = nearest_allowed_point(car, car.shown_position);  // which nobody else follows then

        // The next point may lie beside the car; the one after it is ahead.
        s32 point = player.main_point;
        for (s32 step = 0; step < 2; ++step) route_next_point(main_route, point, nullptr, point);
        const Vec3 way = into_axes(track_routes->main_points[point].place() - car.shown_position, car.orientation);
        player.bearing = fast_atan2f(way.x, way.z);
    }
}

GAME_STAND_IN(0x800CF604, s32, car_is_in_play)(s32 index)
{
    const CarRecord& car = cars[index];
    return players[index].wreck_state == WreckState::None && !car.wrecked && car.scripted_step == -1 && car.settled &&
           !car.hidden;
}

// Leaders always wait for the players here.
GAME_STAND_IN(0x800DE860, void, update_car_race_flags)() {}

}
