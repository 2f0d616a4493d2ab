#include "game/race/route_tracking.h"

#include "game/track/sections.h"
#include "game/vehicle/progress.h"
#include "game/vehicle/slots.h"

#include <algorithm>

namespace game {

// Squared distances from a car to a point.
constexpr Global<f32> beyond_main_route{0x80124570}, beyond_any_route{0x8012457C};
constexpr Global<f32> near_enough{0x80124574}, near_enough_on_branch{0x80124578};
constexpr Global<f32> worth_a_wide_search{0x80124580};
constexpr Global<f32> too_far_to_count{0x80124584};

constexpr s32 points_ahead = 5;

namespace {

// Keeps the nearest of the points that it is shown.
struct Search {
    const Vec3 place;  // in whole units, as the points are
    f32 distance;      // squared
    s32 route = main_route, point = 0;

    void look_at(s32 other_route, s32 other_point)
    {
        const Ptr<RoutePoint> points = other_route < 0 ? track_routes->main_points : track_routes->branches[other_route].points;
        const Vec3 offset = points[other_point].place() - place;
        if (dot(offset, offset) < distance) distance = dot(offset, offset), route = other_route, point = other_point;
    }

    // Stops as soon as a point is good enough, and tells whether one was.
    bool look_along(s32 other_route, s32 first, s32 end, f32 enough = -1)
    {
        for (s32 i = first; i < end; ++i) {
            look_at(other_route, i);
            if (distance <= enough) return true;
        }
        return false;
    }

    void look_ahead(s32 from)
    {
        for (s32 i = 0; i < points_ahead; ++i) {
            look_at(main_route, from);
            route_next_point(main_route, from, nullptr, from);
        }
    }
};

}

extern Routine<s32(const RoutePoint& place)> nearest_main_route_point;

// Reached only by its address.
GAME_ROUTINE(0x800ECB68, s32, nearest_main_route_point)(const RoutePoint& place)
{
    Search search{place.place(), beyond_main_route};
    search.look_along(main_route, 0, track_routes->main_point_count);
    return search.point;
}

// The points of the main route that lie in the car's section.
static std::pair<s32, s32> section_points(const CarRecord& car)
{
    const auto& sections = track_sections->sections;
    const bool is_last = car.next_section < car.section;
    return {sections[car.section].main_point,
            is_last ? s32(track_routes->main_point_count) : s32(sections[car.next_section].main_point)};
}

static void search_widely(Search& search, const CarRecord& car, s32 last_point)
{
    const auto [first, end] = section_points(car);
    if (search.look_along(main_route, first, end, near_enough)) return;
    for (s32 route = 0; route < track_routes->branch_count; ++route) {
        const TrackBranch& branch = track_routes->branches[route];
        if (branch.kind != TrackBranch::Apart && search.look_along(route, 0, branch.point_count, near_enough_on_branch)) return;
    }
    if (!search.look_along(main_route, last_point, track_routes->main_point_count, near_enough))
        search.look_along(main_route, 0, last_point, near_enough);
}

// A car is mostly near where it was, so the search begins there.
static Search find_nearest_point(const CarRecord& car, const PlayerRecord& player)
{
    const auto whole = [](f32 value) { return f32(s16(truncate(value))); };
    const Vec3& place = car.world_position;
    Search search{{whole(place.x), whole(place.y), whole(place.z)}, beyond_any_route};
    search.look_ahead(player.main_point);

    const s32 route = player.route, point = player.route_point;
    if (search.distance > near_enough) {
        if (route >= 0)
            search.look_along(route, point, std::min<s32>(point + points_ahead, track_routes->branches[route].point_count));
        else if (point != player.main_point) search.look_ahead(point);
    }
    if (search.distance > worth_a_wide_search) search_widely(search, car, player.main_point);
    return search;
}

static f32 distance_beyond(s32 point, const Vec3& place)
{
    s32 next = 0;
    route_next_point(main_route, point, nullptr, next);
    const Vec3 here = track_routes->main_points[point].place();
    Vec3 way = track_routes->main_points[next].place() - here;
    way.y = 0;
    normalize_vec3_default_x(way);
    return (place.x - here.x) * way.x + (place.z - here.z) * way.z;
}

// From the start of the race to the gate that the car has passed last.
static f32 distance_to_section(const CarRecord& car)
{
    const TrackSectionTable& table = track_sections;
    f32 sections = 0;
    const auto add = [&](s32 first, s32 end) {
        for (s32 i = first; i < end; ++i) sections += table.sections[i].length_to_next;
    };
    if (car.laps_done == 0) {
        add(0, car.section);
        return sections;
    }
    if (car.section >= table.finish_section) {
        add(table.finish_section, car.section);
    } else {
        add(table.finish_section, table.section_count);
        add(table.loop_entry_section, car.section);
    }
    return lead_in_distance + f32(car.laps_done - 1) * lap_length + sections;
}

static void track_car(const CarRecord& car, PlayerRecord& player)
{
    const Search nearest = find_nearest_point(car, player);
    player.route = nearest.route;
    player.route_point = nearest.point;
    if (nearest.distance > too_far_to_count) return;

    s32 route = nearest.route, point = nearest.point;
    if (route >= 0) branch_point_to_main_point(route, point, route, point, 0);
    const auto [first, end] = section_points(car);
    if (point < first || point >= end) return;

    player.main_point = point;
    const f32 beyond = nearest.route < 0 ? distance_beyond(point, car.world_position) : 0;
    player.race_distance = distance_to_section(car) + main_route_distance(first, point) + beyond;
}

GAME_ROUTINE(0x800ECC18, void, update_car_route_tracking)()
{
    for (s32 i = 0; i < active_car_count; ++i) {
        const s32 index = cars[i].index;
        if (car_is_in_play(index) && players[index].finished != 1) track_car(cars[index], players[index]);
    }
}

}
