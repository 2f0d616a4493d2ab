#include "game/vehicle/placement.h"

#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/library/maths.h"
#include "game/library/rotations.h"
#include "game/track/queries.h"
#include "game/track/sections.h"
#include "game/vehicle/car_sounds.h"
#include "game/vehicle/car_update.h"
#include "game/vehicle/simulation.h"
#include "game/vehicle/slots.h"
#include "game/vehicle/upwards.h"

#include <cmath>

namespace game {

constexpr Global<f32> least_level_part{0x80123F80};  // of an axis that tells a heading
constexpr Global<f32> half_turn{0x80123F84};
constexpr Global<f32> beyond_any_list_point{0x80123F88};  // squared

extern Routine<void(CarRecord& car, s16 point)> set_player_list_point;
extern Routine<void(s16 car)> player_update_section_value;

GAME_ROUTINE(0x800C4180, void, mat3_heading_angle)(const Mat3& frame, f32& angle)
{
    const Vec3& forward = frame.forward;
    const bool is_level = std::abs(forward.x) >= least_level_part || std::abs(forward.z) >= least_level_part;
    angle = is_level ? fast_atan2f(-forward.x, forward.z) : fast_atan2f(frame.right.z, frame.right.x);
}

static Vec3 route_place(s32 route, s32 point)
{
    return (route < 0 ? track_routes->main_points : track_routes->branches[route].points)[point].place();
}

// A point and the one after it.
static std::pair<Vec3, Vec3> segment_at(bool is_branch, s32 point, s32 route)
{
    if (route >= 0 && !is_branch) {
        const Ptr<TrackListPoint> points = track_lanes[route].points;
        return {points[point].place(), points[track_next_index(point, route)].place()};
    }
    const Local<s32> next_route;
    s32 next_point = 0;
    route_next_point(route, point, next_route, next_point);
    return {route_place(route, point), route_place(*next_route, next_point)};
}

GAME_ROUTINE(0x800C46D0, void, route_point_frame, a0, a1, a2, s0)(s32 is_branch, s32 point, s32 route, Mat3& frame)
{
    auto [place, next] = segment_at(is_branch, point, route);
    Vec3 way = next - place;
    normalize_vec3_default_x(way);

    Vec3 ground{};
    if (track_ground_probe(place, ground, frame)) {
        const f32 heading = way.z < 0.0f ? half_turn - fast_asinf(way.x, false) : fast_asinf(way.x, false);
        f32 ground_heading = 0.0f;
        mat3_heading_angle(frame, ground_heading);
        mat3_rotate_y_sincos(-game_sinf(ground_heading + heading), game_cosf(ground_heading + heading), frame);
    } else {
        const f32 cosine = std::sqrt(way.x * way.x + way.z * way.z), sine = way.z < 0.0f ? -way.y : way.y;
        frame = {{1.0f, 0.0f, 0.0f}, {0.0f, cosine, -sine}, {0.0f, sine, cosine}};
        mat3_rotate_y_sincos(-way.x, way.z, frame);
    }
}

GAME_ROUTINE(0x800C4C9C, void, set_player_list_point)(CarRecord& car, s16 point)
{
    RouteState& following = players[car.index].following;
    following.point = point;
    following.marker = -1;
    following.change_time = race_clock;
    following.along = 20.0f;
    following.aside = 0.0f;
}

// Cars on one list are spread by a point each.
GAME_ROUTINE(0x800C4CF8, void, find_player_list_point)(CarRecord& car, s16 route, s16 point)
{
    const Vec3 place = route_place(route, point);
    const s32 list = players[car.index].following.list;
    const TrackPointList& lane = track_lanes[list];
    const s32 end =
        car.next_section < car.section ? s32(lane.point_count) : track_sections->sections[car.next_section].list_point[list];

    s32 nearest = 0;
    f32 least = beyond_any_list_point;
    for (s32 i = track_sections->sections[car.section].list_point[list]; i < end; ++i) {
        const Vec3 offset = lane.points[i].place() - place;
        if (dot(offset, offset) < least) least = dot(offset, offset), nearest = i;
    }
    for (s32 i = 0; i < car.index; ++i) nearest = track_next_index(nearest, list);
    set_player_list_point(car, nearest);
}

GAME_ROUTINE(0x800C4078, void, player_update_section_value)(s16 car)
{
    RouteState& following = players[car].following;
    following.marker = track_sections->sections[cars[car].section].list_point[following.list];
}

static void place_for_demonstration(CarRecord& car)
{
    route_point_frame(false, demo_start_point, main_route, car.start_orientation);
    for (s32 section = 0; section < track_sections->section_count; ++section) {
        if (track_sections->sections[section].main_point > demo_start_point) continue;
        car.section = section;
        car.next_section = track_sections->next(section);
    }
    find_player_list_point(car, main_route, demo_start_point);
    const RouteState& following = players[car.index].following;
    car.start_position = track_lanes[following.list].points[following.point].place();
}

// The gates of an arena are where its players start, the first two facing each other.
static void place_in_arena(CarRecord& car)
{
    constexpr s32 gate_of_car[most_cars] = {0, 2, 1, 3, 3, 3};
    const TrackSection& gate = track_sections->sections[gate_of_car[car.index]];
    car.start_position = gate.position;

    Mat3& axes = car.start_orientation;
    mat3_copy(initial_rotation, axes);
    axes.forward = {-gate.direction.x, 0.0f, -gate.direction.z};
    vec3_normalize_in_place(axes.forward);
    axes.right = cross(axes.up, axes.forward);
    vec3_normalize_in_place(axes.right);
    player_update_section_value(car.index);
}

static void place_at_gate(CarRecord& car)
{
    const s32 point = track_sections->sections[car.section].main_point;
    car.start_position = route_place(main_route, point);
    route_point_frame(false, point, main_route, car.start_orientation);
    player_update_section_value(car.index);
}

// What the last picture showed doesn't count, or a ghost would come back elsewhere than its driver did.
static Vec3 place_to_come_back(const CarRecord& car)
{
    const Vec3& place = car.world_position;
    return std::isfinite(dot(place, place)) ? place : route_place(main_route, players[car.index].main_point);
}

GAME_ROUTINE(0x800C4F68, void, place_car_on_route)(Placement placement, CarRecord& car, s32)
{
    if (placement == Placement::Respawn) {
        car.start_position = place_to_come_back(car);
        car.start_time = car.time;
    } else if (placement == Placement::Start) {
        if (state_flags & state_demo_race) place_for_demonstration(car);
        else if (races_in_arena()) place_in_arena(car);
        else place_at_gate(car);
        car.start_time = 0.0f;
    }
}

GAME_ROUTINE(0x800C54F0, void, respawn_car)(s32 car, s32 fatal)
{
    if (race_clock < 5.0f) return;
    if (race_mode == RaceMode::Tricks) reset_trick_state(car);
    if (race_mode == RaceMode::Battle) battle::reset_player_mode_fields(car);
    place_car_on_route(Placement::Respawn, cars[car], 1);
    players[car].wreck_state = WreckState::Respawns;
    players[car].race_state = wrecks_are_final && fatal ? RaceState::Races : RaceState::Respawns;
}

GAME_ROUTINE(0x800C55E4, void, post_mode_player_event)(s8 player, s8 other, s8 points)
{
    if (races_in_arena()) battle::push_player_event(player, other, points);
}

static void retire(CarRecord& car, s32 index)
{
    players[index].race_state = RaceState::Retires;
    car.wrecked = 0;
    car_retire_start(index, players[index].time);
    car.moves = 1;
}

GAME_ROUTINE(0x800E543C, void, car_track_step)(Placement placement, s16 index)
{
    CarRecord& car = cars[index];
    PlayerRecord& player = players[index];
    if (placement == Placement::Respawn && wrecks_are_final && player.race_state == RaceState::Races) return retire(car, index);
    if (player.race_state < RaceState::Races) player.race_state = RaceState::Races;
    car.moves = 0;

    // Ghosts must start where the car did that recorded them.
    const bool starts = placement == Placement::Start;
    const s32 place = race_mode == RaceMode::Ghost ? 0 : starts ? s32(car_slots[index].grid_place) : index;
    car.grid_place = starts ? place : most_cars + place;
    if (starts) place_car_on_route(placement, car, 0);
    collide_car_with_world(car);

    player.wreck_state = WreckState::None;
    for (CarWheelState& wheel : car.wheel) wheel.side_slip = wheel.spin_slip = 0.0f;
    for (f32& skid : car.skid) skid = 0.0f;
    if (is_heard(car)) start_car_sounds(car);
    if (car_slots[index].control == Control::Player) {
        if (!starts) car.wanted_gear = car.start_speed < 44 ? 1 : 2;
        player.bearing = 0.0f;
    }
    simulation_gate = 1;
}

}
