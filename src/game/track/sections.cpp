/*
 * Works out where routes and lanes pass the gates, how long the sections are and how much time
 * each allows. load_track_sections copies the table and fills in placeholders;
 * build_track_sections then lays out the routes and derives the rest from them. The order matters:
 * lengths need the main route's gate points, and times need those of the first lane. The results
 * are stored in the shared table track_sections, through which the route routines also find the
 * start of the lap.
 */
#include "game/track/sections.h"

#include "game/core/game_state.h"
#include "game/library/memory.h"
#include "game/track/branches.h"

namespace game {

extern Routine<s16(s16 section, s16 lane)> section_list_point_index;
extern Routine<s16(s16 branch, s16 section)> section_branch_point_index;
extern Routine<void(s16 which)> index_track_sections;
extern Routine<void()> compute_section_times;

constexpr Global<f32> lane_speed_factor{0x80123DF4};
constexpr Global<f32> farthest_lane_point{0x80123DFC}, farthest_main_point{0x80123E00};  // squared

// From 1 on the value picks a lane: 1 is lane 0 and 4 is lane 3.
constexpr s16 all_routes = -1, routes_only = 0, first_lane_only = 1;

static std::span<TrackSection> sections()
{
    // Limits the file's count to the array, so that loops over the span stay inside it.
    return {track_sections->sections,
            std::size_t(std::clamp<s32>(track_sections->section_count, 0, TrackSectionTable::most_sections))};
}

static s32 first_section_with(u16 flag)
{
    const auto all = sections();
    const auto found = std::ranges::find_if(all, [&](const TrackSection& section) { return section.flags & flag; });
    // Without the flag it is section 0, so a track with no loop entry marked has no lead-in.
    return found == all.end() ? 0 : s32(found - all.begin());
}

GAME_ROUTINE(0x800BADE0, void, load_track_sections)()
{
    constexpr s32 first_time = 90, section_time = 45;  // until they are worked out
    TrackSectionTable& table = track_sections;
    game_memcpy(address_of(table), track_section_file, sizeof(TrackSectionTable));
    // Must follow the copy, as sections() reads the copied count. The limited value is stored
    // because next() relies on it.
    table.section_count = s32(sections().size());
    table.start_time = first_time;
    table.finish_section = first_section_with(TrackSection::finish);
    table.loop_entry_section = first_section_with(TrackSection::loop_entry);
    table.start_section = first_section_with(TrackSection::start);
    for (TrackSection& section : sections()) {
        section.time_first = section.time_lap = section_time;
        section.main_point = 0;
        for (Small<s16>& point : section.list_point) point = 0;
        for (Small<s16>& point : section.branch_point) point = 0;
    }
}

namespace {

// A place as a gate sees it, from above.
struct Sighting {
    f32 squared_distance;
    bool is_before, is_near;

    Sighting(const TrackSection& gate, const Vec3& place)
    {
        const Vec3 way = place - gate.position;
        squared_distance = way.x * way.x + way.z * way.z;
        // Negative along the gate's direction means before it; a place exactly on the gate's plane
        // counts as past.
        is_before = way.x * gate.direction.x + way.z * gate.direction.z < 0;
        is_near = squared_distance <= f32(gate.capture_radius_sq);
    }
};

}

// The first point on the other side of a gate, or the nearest where the route doesn't pass through it.
template <class Point> static s16 crossing_point(const TrackSection& gate, Ptr<Point> points, s32 count, f32 least)
{
    s32 nearest = 0;
    for (s32 point = 0; point < count; ++point) {
        // The last point is paired with point 0, so a gate on the seam gives 0. With no points the
        // loop doesn't run, and the result is 0 too.
        const s32 next = (point + 1) % count;
        const Sighting from(gate, points[point].place()), to(gate, points[next].place());
        // Either direction counts. If point 4 is before the gate and 5 past it, both within the
        // capture radius, the answer is 5.
        if (from.is_near && to.is_near && from.is_before != to.is_before) return s16(next);
        // `least` starts as the farthest squared distance allowed. If no point is nearer than
        // that, the result stays 0.
        if (from.squared_distance < least) least = from.squared_distance, nearest = point;
    }
    return s16(nearest);
}

// The cartridge calls it through its address.
extern Routine<s32(s32 section)> track_section_next;
GAME_ROUTINE(0x800B930C, s32, track_section_next)(s32 section) { return track_sections->next(section); }

GAME_ROUTINE(0x800BA61C, s16, section_main_point_index)(s16 section)
{
    return crossing_point(track_sections->sections[section], track_routes->main_points, track_routes->main_point_count,
                          farthest_main_point);
}

GAME_ROUTINE(0x800BA2B8, s16, section_list_point_index)(s16 section, s16 lane)
{
    return crossing_point(track_sections->sections[section], track_lanes[lane].points, track_lanes[lane].point_count,
                          farthest_lane_point);
}

GAME_ROUTINE(0x800BA46C, s16, section_branch_point_index)(s16 number, s16 section)
{
    if (number >= track_routes->branch_count) return -1;
    const TrackBranch& branch = track_routes->branches[number];
    // A branch that is apart passes no gates; it is given point 0 at section 0 and none elsewhere.
    if (branch.kind == TrackBranch::Apart) return section == 0 ? 0 : -1;

    std::optional<bool> came_from_before;
    for (s32 point = 0; point < branch.point_count; ++point) {
        const Sighting sighting(track_sections->sections[section], branch.points[point].place());
        if (!sighting.is_near) continue;
        // An empty optional equals neither value, so the first near point is just remembered.
        // Points out of range are skipped without forgetting it, so the two sides need not be
        // neighbours. Unlike crossing_point, this has no nearest point to fall back on.
        if (came_from_before == !sighting.is_before) return s16(point);
        came_from_before = sighting.is_before;
    }
    return -1;
}

static void measure_sections()
{
    TrackSectionTable& table = track_sections;
    f32 lead_in = 0, lap = 0;
    for (s32 number = 0; TrackSection & section : sections()) {
        section.length_to_next = main_route_distance(section.main_point, table.sections[table.next(number)].main_point);
        // The two sums may overlap. With 6 sections, the loop entry at 1 and the finish at 3, the
        // lead-in is sections 0 to 2 and the lap 1 to 5. A finish at 0 puts every section into the
        // first sum.
        if (table.finish_section == 0 || number < table.finish_section) lead_in += section.length_to_next;
        if (number >= table.loop_entry_section) lap += section.length_to_next;
        ++number;
    }
    lead_in_distance = lead_in;
    lap_length = lap;
}

GAME_ROUTINE(0x800BA7C4, void, index_track_sections)(s16 which)
{
    for (s32 number = 0; TrackSection & section : sections()) {
        if (which == all_routes || which == routes_only) {
            section.main_point = section_main_point_index(number);
            for (s32 branch = 0; branch < TrackSection::most_branches; ++branch)
                section.branch_point[branch] = section_branch_point_index(branch, number);
        }
        for (s32 lane = 0; lane < lane_count; ++lane)
            if (which == all_routes || which == first_lane_only + lane)
                section.list_point[lane] = section_list_point_index(number, lane);
        ++number;
    }
    // Has to wait until the loop is done, since each length also reads the main point of the
    // following section.
    measure_sections();
}

// What a car takes that drives the first lane at its speeds.
static s32 time_for(s32 section)
{
    const TrackPointList& lane = track_lanes[0];
    const s32 next = track_sections->next(section), first = track_sections->sections[section].list_point[0];
    // When the next section lies back at the loop entry, this one runs to the end of the lane, and
    // track_next_index closes the gap.
    const s32 end = next < section ? s32(lane.point_count) : s32(track_sections->sections[next].list_point[0]);
    f32 time = 0;
    // At least one step is taken, even if both gates share a point.
    for (s32 point = first; point == first || point < end; ++point) {
        const TrackListPoint &from = lane.points[point], &to = lane.points[track_next_index(point, 0)];
        // A speed of 0 counts as 1, to avoid dividing by zero.
        time += vec3_length(to.place() - from.place()) / (f32(std::max<u8>(from.speed, 1)) * lane_speed_factor);
    }
    // Fractions are cut once, at the end: two steps of 1.6 give 3.
    return truncate(time);
}

// From a section on, until the finish has been reached so often. Flags in a wrong order would never lead there.
static void walk_to_finish(s32 section, s32 arrivals, const auto& visit)
{
    // Allows one round of the sections for each arrival, and then gives up.
    for (s32 steps = arrivals * s32(sections().size()); steps > 0 && arrivals > 0; --steps) {
        visit(track_sections->sections[section], time_for(section));
        section = track_sections->next(section);
        // Counted after moving on, so a walk that begins at the finish goes round a whole lap
        // before it arrives.
        if (section == track_sections->finish_section) --arrivals;
    }
}

GAME_ROUTINE(0x800B93A8, void, compute_section_times)()
{
    constexpr s32 time_to_get_going = 10;
    constexpr f32 lap_shares = 30;  // one of them is given on top, for each lap
    TrackSectionTable& table = track_sections;
    // From a start elsewhere than section 0, the first arrival may come soon after setting off, so
    // the walk goes on to a second. A section visited twice gets the same time again.
    walk_to_finish(table.start_section, table.start_section ? 2 : 1,
                   [](TrackSection& section, s32 time) { section.time_first = time; });
    f32 lap_time = 0;
    walk_to_finish(table.finish_section, 1, [&](TrackSection& section, s32 time) {
        section.time_lap = time;
        lap_time += f32(section.time_lap);
    });

    TrackSection& finish = table.sections[table.finish_section];
    // A first section of 20 and a lap of 90 give 20 + 10 + 3 = 33.
    table.start_time = truncate(f32(s16(table.sections[0].time_first + time_to_get_going)) + lap_time / lap_shares);
    // The walk above has just rewritten this time, so calling the routine again doesn't pile up
    // shares. With a lap of 90, a finish section of 18 becomes 21.
    finish.time_lap = truncate(f32(finish.time_lap) + lap_time / lap_shares);
}

GAME_ROUTINE(0x800BAAA0, void, build_track_sections)()
{
    const Ptr<TrackSectionTable> file = track_section_file;
    // On a restart the pointers into the file still stand, so the routes are not laid out again.
    if (race_restart_flag) compute_section_times();
    else lay_out_routes((file + 1).as<TrackRouteHeader>());
    index_track_sections(all_routes);
    link_track_branches();
    compute_track_bounds();
    // Comes after the indexing, because time_for reads the first lane's gate points.
    compute_section_times();
}

}
