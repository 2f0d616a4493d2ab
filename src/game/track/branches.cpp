#include "game/track/branches.h"

#include "game/track/sections.h"

namespace game {

extern Routine<s32(s32 route, s32 depth)> route_stack_check;
extern Routine<s32(s32 route, s32 point, s32& section, s32 depth)> find_branch_point_section;
extern Routine<void(const RoutePoint& point, s32 branch, s32 is_start, s32& route, s32& nearest)> find_nearest_route_point;

constexpr Global<s32[24]> route_stack{0x80143A88};  // the routes through which a search has come
constexpr Global<f32> farthest_link{0x80123DF8};    // squared

static bool is_closed(s32 route) { return route >= 0 && track_routes->branches[route].kind == TrackBranch::Closed; }

// Whether a search may go on along a route: not if that joins a closed one, or if it has been there before.
GAME_ROUTINE(0x800B98D8, s32, route_stack_check)(s32 route, s32 depth)
{
    if (route >= 0 && !is_closed(route)) {
        const TrackBranch& branch = track_routes->branches[route];
        if (is_closed(branch.start_link_route) || is_closed(branch.end_link_route)) return false;
    }
    if (u32(depth) >= route_stack.size()) return false;
    route_stack[depth] = route;
    return std::find(route_stack.begin(), &route_stack[depth], route) == &route_stack[depth];
}

static s32 section_of_main_point(s32 point)
{
    s32 section = 0;
    while (section + 1 < track_sections->section_count && track_sections->sections[section + 1].main_point <= point) ++section;
    return section;
}

// That of the last gate which the branch has passed, or -1.
static s32 section_of_branch_point(s32 branch, s32 point)
{
    s32 found = -1, last_crossing = -1;
    for (s32 section = 0; section < track_sections->section_count && branch < TrackSection::most_branches; ++section) {
        const s32 crossing = track_sections->sections[section].branch_point[branch];
        if (crossing > last_crossing && crossing <= point) found = section, last_crossing = crossing;
    }
    return found;
}

GAME_ROUTINE(0x800B9A0C, s32, find_branch_point_section)(s32 route, s32 point, s32& section, s32 depth)
{
    for (; route_stack_check(route, depth); ++depth) {
        const s32 found = route < 0 ? section_of_main_point(point) : section_of_branch_point(route, point);
        if (found >= 0) {
            section = found;
            return true;
        }
        point = track_routes->branches[route].start_link_point;
        route = track_routes->branches[route].start_link_route;
    }
    return false;
}

// Two branches that begin or end at the same place must not be linked to each other there.
static bool already_joins(const TrackBranch& other, s32 branch, bool at_start)
{
    if (at_start) return other.start_link_route == branch && other.start_link_point == 0;
    return other.end_link_route == branch && other.end_link_point + 1 == track_routes->branches[branch].point_count;
}

GAME_ROUTINE(0x800B9B64, void, find_nearest_route_point, t0, t1, t2, a0, a1)
(const RoutePoint& point, s32 branch, s32 is_start, s32& route, s32& nearest)
{
    f32 least = farthest_link;
    const auto search = [&](s32 number, Ptr<RoutePoint> points, s32 count) {
        for (s32 i = 0; i < count; ++i) {
            const Vec3 way = points[i].place() - point.place();
            if (dot(way, way) < least) least = dot(way, way), route = number, nearest = i;
        }
    };
    route = main_route;
    search(main_route, track_routes->main_points, track_routes->main_point_count);
    for (s32 number = 0; number < track_routes->branch_count; ++number) {
        const TrackBranch& other = track_routes->branches[number];
        if (number > branch || (number < branch && !already_joins(other, branch, is_start)))
            search(number, other.points, other.point_count);
    }
}

static void link_branch(s32 number)
{
    TrackBranch& branch = track_routes->branches[number];
    const bool joins = branch.kind != TrackBranch::Apart;
    s32 route = main_route, point = 0;
    if (joins) find_nearest_route_point(branch.points[0], number, true, route, point);
    branch.start_link_route = route;
    branch.start_link_point = point;
    if (joins) find_nearest_route_point(branch.points[branch.point_count - 1], number, false, route, point);
    branch.end_link_route = route;
    branch.end_link_point = joins ? point : 1;
}

GAME_ROUTINE(0x800B9D68, void, link_track_branches)()
{
    for (s32 number = 0; number < track_routes->branch_count; ++number) link_branch(number);
    for (s32 number = 0; number < track_routes->branch_count; ++number) {
        TrackBranch& branch = track_routes->branches[number];
        s32 section = -1;
        if (branch.kind != TrackBranch::Apart) find_branch_point_section(number, 0, section, 0);
        branch.start_section = section;
    }
}

}
