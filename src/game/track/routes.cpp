/*
 * Finds the routes and lanes inside a loaded file and answers how to step along them.
 * lay_out_routes must run first, because it turns counts into the pointers that the other routines
 * follow. The stepping routines also read the loop entry's point indices from track_sections, so
 * these have to be set before a lap can close. Distances are sums of single steps, so they take
 * the same way round as route_next_point.
 */
#include "game/track/routes.h"

#include "game/library/memory.h"
#include "game/track/sections.h"

namespace game {

constexpr Global<u16> route_point_count{0x801527A4};  // of all routes, whose points follow one another

// Second copies, for the cartridge's code.
constexpr Global<Ptr<TrackBranch>> branch_table{0x80153E80};
constexpr Global<u16[lane_count]> lane_point_counts{0x801527D0};
constexpr Global<Ptr<TrackListPoint>[lane_count]> lane_points { 0x80153EF8 };

// The headers of the lanes may begin in the middle of a word, so they are copied byte by byte.
void lay_out_routes(Ptr<TrackRouteHeader> header)
{
    TrackRouteHeader& routes = track_routes;
    game_memcpy(address_of(routes), header, sizeof(TrackRouteHeader));
    const Ptr<TrackBranch> branches = (header + 1).as<TrackBranch>();
    // The branches stay in the file and get their pointers there, so the file must remain in
    // memory.
    branch_table = routes.branches = routes.branch_count ? branches : nullptr;

    const Ptr<u16> total = (branches + routes.branch_count).as<u16>();
    route_point_count = *total;
    // The points begin right after a two-byte count. With 2 branches the count is at byte 48 and
    // the points at 50; 10 points of 6 bytes put the first lane at 110, which is no multiple of 4.
    main_route_points = routes.main_points = (total + 1).as<RoutePoint>();
    Ptr<RoutePoint> points = routes.main_points + routes.main_point_count;
    for (s32 branch = 0; branch < routes.branch_count; ++branch) {
        branches[branch].points = points;
        points = points + branches[branch].point_count;
    }

    Ptr<TrackPointList> in_file = points.as<TrackPointList>();
    for (s32 number = 0; number < lane_count; ++number) {
        TrackPointList& lane = track_lanes[number];
        game_memcpy(address_of(lane), in_file, sizeof(TrackPointList));
        lane_point_counts[number] = lane.point_count;
        lane_points[number] = lane.points = (in_file + 1).as<TrackListPoint>();
        // A lane's header is found by the point count of the one before, so the order of the lanes
        // is fixed.
        in_file = (lane.points + lane.point_count).as<TrackPointList>();
    }
}

static bool is_on_open_branch(Ptr<RoutePoint> point)
{
    for (s32 number = 0; number < track_routes->branch_count; ++number) {
        const TrackBranch& branch = track_routes->branches[number];
        if (branch.kind == TrackBranch::Open && point >= branch.points && point < branch.points + branch.point_count)
            return true;
    }
    return false;
}

GAME_ROUTINE(0x800B9740, void, compute_track_bounds)()
{
    constexpr s16 far = 32767;
    RoutePoint &min = track_bounds_min, &max = track_bounds_max;
    // Without a point that counts, the bounds stay inverted, with min above max.
    min.x = min.y = min.z = far;
    max.x = max.y = max.z = -far;
    for (s32 number = 0; number < route_point_count; ++number) {
        const Ptr<RoutePoint> point = track_routes->main_points + number;
        // The index runs on from the main route into the branches' points. Those of closed or
        // apart branches are left out.
        if (number >= track_routes->main_point_count && !is_on_open_branch(point)) continue;
        for (const auto axis : {&RoutePoint::x, &RoutePoint::y, &RoutePoint::z}) {
            min.*axis = std::min<s16>(min.*axis, (*point).*axis);
            max.*axis = std::max<s16>(max.*axis, (*point).*axis);
        }
    }
}

GAME_ROUTINE(0x800B9338, s16, track_next_index)(s16 point, s16 lane)
{
    // With 50 points and a lap that begins at 8, point 49 is followed by 8.
    if (point + 1 == track_lanes[lane].point_count) return track_sections->loop_entry().list_point[lane];
    return s16(point + 1);
}

GAME_ROUTINE(0x800DC080, s16, track_prev_index)(s16 point, s16 lane)
{
    if (point == 0 && track_sections->loop_entry_section > 0) return 0;
    // Going back from the lap's first point leads to the lane's last, not into the lead-in: 8 goes
    // to 49, but 5 to 4. Point 0 stays put when there is a lead-in.
    const bool begins_lap = point == 0 || point == track_sections->loop_entry().list_point[lane];
    return s16(std::max((begins_lap ? s32(track_lanes[lane].point_count) : point) - 1, 0));
}

GAME_ROUTINE(0x800B9F60, s32, route_next_point)(s32 route, s32 point, Ptr<s32> next_route, s32& next_point)
{
    next_point = point + 1;
    if (route < 0) {
        if (next_point == track_routes->main_point_count) next_point = track_sections->loop_entry().main_point;
        route = main_route;
    } else if (const TrackBranch& branch = track_routes->branches[route]; next_point == branch.point_count) {
        // The link names both route and point, so a branch may end on another branch as well as on
        // the main route.
        next_point = branch.end_link_point;
        route = branch.end_link_route;
    }
    if (next_route) *next_route = route;
    return route;
}

static f32 add_distance(f32 sum, s32 from, s32 to)
{
    for (s32 point = from; point < to; ++point) {
        s32 next = 0;
        route_next_point(main_route, point, nullptr, next);
        const Vec3 step = track_routes->main_points[next].place() - track_routes->main_points[point].place();
        // Height is dropped. The step from the last point is the one to the lap's start.
        sum += vec3_length({step.x, 0, step.z});
    }
    return sum;
}

GAME_ROUTINE(0x800BA00C, f32, main_route_distance)(s32 from, s32 to)
{
    if (to >= from) return add_distance(0, from, to);
    const s32 lap_start = track_sections->loop_entry().main_point;
    if (to < lap_start) return -1;
    // With 100 points and a lap from 20, the way from 90 to 30 is 90 to 99, the step to 20, then
    // on to 30. A target of 10 gives -1.
    return add_distance(add_distance(0, from, track_routes->main_point_count), lap_start, to);
}

}
