#include "game/vehicle/drivers/lanes.h"

#include "game/core/race_rules.h"
#include "game/track/sections.h"
#include "game/vehicle/slots.h"

#include <algorithm>
#include <cmath>

namespace game {

constexpr Global<s16> next_reviewer{0x80154182};  // in the list of computer cars; -1 for whoever comes
constexpr Global<f32> last_review_time{0x80154190};

constexpr Global<f32> farthest_lane_point{0x8012443C}, least_heading_speed{0x80124440},
    speed_match_width{0x80124444};  // squared
constexpr Global<f32> shortest_line{0x80124448}, line_distance_weight{0x8012444C};
constexpr Global<f32> review_point_speed{0x80124450};

// Near the point that lies beside a known one of another lane; 0 when none is near enough.
extern Routine<s16(s16 section, const RoutePoint& place, s16 lane, s16 known_lane, s16 known_point)> find_nearest_lane_point;

GAME_ROUTINE(0x800E4300, s16, find_nearest_lane_point, a1, a2, t0, t2, t5)
(s16 section, const RoutePoint& place, s16 lane, s16 known_lane, s16 known_point)
{
    const s32 count = track_lanes[lane].point_count;
    if (count == 0) return 0;

    // By how many points the lanes differ at the gates before and behind.
    const auto shift_at = [&](s32 gate) {
        if (gate == track_sections->section_count) return count - track_lanes[known_lane].point_count;
        return track_sections->sections[gate].list_point[lane] - track_sections->sections[gate].list_point[known_lane];
    };
    const s32 reach = std::max(std::abs(shift_at(section + 1) - shift_at(section)), 5);

    s32 point = ((known_point + shift_at(section) - reach) % count + count) % count, nearest = 0;
    f32 least = farthest_lane_point;
    for (s32 i = 0; i <= 2 * reach; ++i, point = track_next_index(point, lane)) {
        const Vec3 offset = track_lanes[lane].points[point].place() - place.place();
        if (dot(offset, offset) < least) least = dot(offset, offset), nearest = point;
    }
    return s16(nearest);
}

static f32 nearness(const Vec3& car, const Vec3& point, const Vec3& next)
{
    const Vec3 offset = point - car, line = point - next;
    const f32 length = std::sqrt(line.x * line.x + line.z * line.z);
    if (!(offset.x * offset.x + offset.z * offset.z < 400.0f && length > shortest_line)) return 0.0f;
    const f32 distance = std::abs((car.z * line.x - car.x * line.z) + (line.z * point.x - line.x * point.z)) / length;
    return distance < 10.0f ? 1.0f - distance * line_distance_weight : 0.0f;
}

static f32 speed_match(const Vec3& velocity, const TrackListPoint& point)
{
    const f32 speed = review_point_speed * f32(point.speed);
    const f32 miss = std::abs(dot(velocity, velocity) - speed * speed);
    return miss < speed_match_width ? (1.0f - miss / speed_match_width) * 0.5f : 0.0f;
}

static f32 heading_match(const Vec3& velocity, const Vec3& way)
{
    if (velocity.x * velocity.x + velocity.z * velocity.z < least_heading_speed) return 1.0f;
    Vec2 heading{velocity.x, velocity.z}, direction{way.x, way.z};
    vec2_normalize(heading);
    vec2_normalize(direction);
    return (heading.x * direction.x + heading.y * direction.y + 1.0f) * 0.5f;
}

static void review_lanes(const CarRecord& car, RouteState& route)
{
    const Local<RoutePoint> place;
    place->x = truncate(car.shown_position.x);
    place->y = truncate(car.shown_position.y);
    place->z = truncate(car.shown_position.z);

    f32 best_score = 0.0f;
    s32 best_lane = route.list, best_point = 0;
    for (s32 lane = 0; lane < lane_count; ++lane) {
        const s32 point = find_nearest_lane_point(car.section, *place, lane, route.list, route.point);
        const Ptr<TrackListPoint> points = track_lanes[lane].points;
        const Vec3 here = points[point].place(), next = points[track_next_index(point, lane)].place();
        const f32 score = nearness(car.shown_position, here, next) + speed_match(car.world_velocity, points[point]) +
                          (lane == route.preferred_list ? 1.0f : 0.0f) + heading_match(car.world_velocity, next - here);
        if (score > best_score) best_score = score, best_lane = lane, best_point = point;
    }
    if (best_lane == route.list) return;
    route.list = best_lane;
    route.point = best_point;
    route.marker = -1;
    route.change_time = race_clock;
}

// One of all drivers reviews in each half of a second. Who doesn't come has left the race, and another takes his turn.
static bool take_turn(const CarRecord& car)
{
    const f32 waited = race_clock - last_review_time;
    const bool is_next = next_reviewer == -1 || computer_car_list[next_reviewer] == car.index;
    if (!(waited > (is_next ? 0.5f : 1.0f))) return false;
    for (s32 i = 0; i < computer_car_count; ++i) {
        next_reviewer = next_reviewer + 1 < computer_car_count ? next_reviewer + 1 : 0;
        if (cars[computer_car_list[next_reviewer]].drone) break;
    }
    last_review_time = f32(race_clock);
    return true;
}

GAME_ROUTINE(0x800E451C, void, computer_driver_route, a0, s5, s6)(s32 may_review, const CarRecord& car, RouteState& route)
{
    if (route.marker >= 0) {
        route.marker = -1;
        route.change_time = race_clock;
    }
    if (may_review && take_turn(car)) review_lanes(car, route);

    const Ptr<TrackListPoint> points = track_lanes[route.list].points;
    const s32 next = track_next_index(route.point, route.list);
    const Vec3 start = points[route.point].place(), segment = points[next].place() - start;
    const Vec3 to_car = car.world_position - start, to_third = points[track_next_index(next, route.list)].place() - start;

    Vec2 way{segment.x, segment.z};
    route.segment_length = vec2_normalize(way);
    route.along = way.x * to_car.x + way.y * to_car.z;
    route.aside = way.y * to_car.x - way.x * to_car.z;
    route.bend = way.y * to_third.x - way.x * to_third.z;
}

void restart_lane_reviews()
{
    last_review_time = f32(race_clock);
    next_reviewer = -1;
}

}
