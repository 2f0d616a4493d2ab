/*
 * Answers line and point queries by looking through the polygon lists of collision cell quadrants.
 * A line is walked from quadrant to quadrant until one yields a hit, the line's last quadrant is
 * done, or the track ends. A probe looks in the single quadrant under its point and keeps the
 * polygon of least height. Both then pass the winner to refine_frame, which replaces the flat
 * polygon's frame where the surface is a curved road or tube.
 */
#include "game/track/queries.h"

#include <cmath>

namespace game {

namespace {

// A quadrant along one axis.
struct Range {
    s32 min, max;

    // The middle is rounded towards zero, so -5 and 0 give -2. It is the max of the lower half and
    // the min of the upper.
    Range(s32 low, s32 high, bool upper) : min(low), max(high) { (upper ? min : max) = s16(low + high) / 2; }
    // Half open, so that a point on a shared border belongs to one quadrant and not to both.
    bool holds(f32 value) const { return value >= f32(min) && value < f32(max); }
    bool touches(f32 value) const { return value >= f32(min) && value <= f32(max); }
    f32 exit(f32 direction) const { return f32(direction > 0 ? max : min); }
    // `max` already belongs to the neighbour but `min` to this range: from 100 to 200, the next
    // coordinate is 200 or 99.
    s32 beyond(f32 direction) const { return direction > 0 ? max : min - 1; }

    // Where a line goes on that runs through a corner.
    s32 just_past(f32 value, f32 direction) const
    {
        // A line going down from a border value enters the cell below it, while rounding alone
        // would name the one above.
        return cell_coordinate(value) - (direction < 0 && (value == f32(min) || value == f32(max)) ? 1 : 0);
    }
};

struct Bounds {
    Range x, z;

    // Bit 0 of the number picks the upper half in x, but bit 1 picks the lower half in z.
    explicit Bounds(const Quadrant& of)
        : x(of.cell->min_x, of.cell->max_x, of.number & 1), z(of.cell->min_z, of.cell->max_z, !(of.number & 2))
    {}
};

struct Found {
    Ptr<TrackPolygon> polygon;
    u16 path_node = 0;
};

}

static void refine_frame(const Found& found, const Vec3& point, Vec3& local, Mat3& frame)
{
    if (found.polygon->flags & TrackPolygon::tube) {
        track_tube_position(*found.polygon, found.path_node, point, local, frame, probe_reach);
    } else if (found.polygon->flags & TrackPolygon::curved) {
        track_path_position(*found.polygon, found.path_node, point, local, frame);
        // Blended rows are not of unit length, and probe_once multiplies `up` by a height.
        for (Vec3* const row : {&frame.right, &frame.up, &frame.forward}) vec3_normalize_in_place(*row);
    }
}

// Each hit shortens the line, so the nearest remains. One that lies in another quadrant may have something before it there.
static Found cast_within(const Quadrant& quadrant, const Vec3& start, Vec3& end, Mat3& frame, f32 radius, s32 ignored)
{
    const Bounds bounds(quadrant);
    Found found;
    for (const u16 number : PolygonList(quadrant.cell, quadrant.number)) {
        TrackPolygon& polygon = track_polygons[number];
        if (polygon.surface() == Surface::Absent || s32(polygon.surface()) == ignored) continue;
        Mat3 own_frame;
        Vec3 hit, to_edge;
        u16 path_node = 0;
        if (polygon_segment_test(polygon, start, end, own_frame, hit, path_node, false, to_edge, radius * radius) == Hit::None)
            continue;
        if (!bounds.x.holds(hit.x) || !bounds.z.holds(hit.z)) continue;
        // The next polygons are tested against the shortened line. A rejected hit must leave `end`
        // and `frame` alone, hence the local copies.
        end = hit;
        mat3_copy(own_frame, frame);
        found = {address_of(polygon), path_node};
    }
    return found;
}

// Moves `place` to where the line leaves its quadrant. Rounding may let it miss all sides; then it tries again from there.
static Quadrant next_quadrant(const Quadrant& quadrant, Vec3& place, const Vec3& end)
{
    const Bounds bounds(quadrant);
    const Vec3 start = place, line = end - start;
    if (line.x != 0) {
        place = start + line * ((bounds.x.exit(line.x) - start.x) / line.x);
        // Set outright, since the product above may miss the side by a rounding error. From x 50
        // with a side at 100, a line of (100, 0, 20) gets there at half its length, 10 further in
        // z.
        place.x = bounds.x.exit(line.x);
        if (bounds.z.touches(place.z)) return {bounds.x.beyond(line.x), bounds.z.just_past(place.z, line.z)};
    }
    if (line.z != 0) {
        place = start + line * ((bounds.z.exit(line.z) - start.z) / line.z);
        place.z = bounds.z.exit(line.z);
        if (bounds.x.touches(place.x)) return {bounds.x.just_past(place.x, line.x), bounds.z.beyond(line.z)};
    }
    return quadrant;
}

GAME_ROUTINE(0x800ADD58, Ptr<TrackPolygon>, track_segment_cast)
(const Vec3& start, Vec3& end, Mat3& frame, f32 radius, s32 exact_frame, s32 ignored)
{
    constexpr s32 most_steps = 512;  // more than a line across a whole track takes
    const Quadrant last(end);
    Vec3 place = start;
    Quadrant quadrant(place);
    for (s32 step = 0; quadrant.cell && step < most_steps; ++step) {
        if (const Found found = cast_within(quadrant, place, end, frame, radius, ignored); found.polygon) {
            Vec3 local{};
            if (exact_frame) refine_frame(found, end, local, frame);
            return found.polygon;
        }
        // Tested after the cast, as the last quadrant has to be searched too. A vertical line ends
        // here at once, so next_quadrant never sees one.
        if (quadrant == last) break;
        quadrant = next_quadrant(quadrant, place, end);
    }
    return nullptr;
}

static Ptr<TrackPolygon> probe_once(const Vec3& point, Vec3& ground, Mat3& frame)
{
    constexpr f32 lowest = -20, lowest_in_tube = -5;
    const Quadrant quadrant(point);
    Found found;
    f32 nearest = probe_reach;
    for (const u16 number : PolygonList(quadrant.cell, quadrant.number)) {
        TrackPolygon& polygon = track_polygons[number];
        if (!polygon.is_ground()) continue;
        Mat3 own_frame;
        Vec3 local;
        u16 path_node = 0;
        f32 height = nearest;
        if (polygon_probe_test(polygon, point, local, own_frame, path_node, height, lowest, nullptr) == Hit::None) continue;
        // Heights compare by size, so ground 3 above the point beats ground 8 below it. On a tie
        // the first polygon stays.
        if (!(std::abs(height) < nearest)) continue;
        nearest = std::abs(height);
        ground = local;
        mat3_copy(own_frame, frame);
        found = {address_of(polygon), path_node};
    }
    if (!found.polygon) return nullptr;

    // As the game does: a curved road gives its frame, but the height stays that above the flat polygon.
    const f32 flat_height = ground.y;
    const bool in_tube = found.polygon->flags & TrackPolygon::tube;
    refine_frame(found, point, ground, frame);
    // The nearest polygon decides alone: when it fails here, no farther one is tried.
    if (in_tube && ground.y < lowest_in_tube) return nullptr;
    ground = point - frame.up * (in_tube ? ground.y : flat_height);
    return found.polygon;
}

GAME_ROUTINE(0x800C4200, Ptr<TrackPolygon>, track_ground_probe)(Vec3& point, Vec3& ground, Mat3& frame)
{
    // The nudges add up: the tries are at the point itself, then at x + 1, z + 1 and z - 1 from
    // it. The point stays where ground was found, or at z - 1 after four failures.
    for (const Vec3& nudge : {Vec3{1, 0, 0}, Vec3{-1, 0, 1}, Vec3{0, 0, -2}}) {
        if (const Ptr<TrackPolygon> polygon = probe_once(point, ground, frame)) return polygon;
        point += nudge;
    }
    return probe_once(point, ground, frame);
}

}
