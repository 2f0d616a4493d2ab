/*
 * Turns the points of a plan into a closed ring of cuts across the road. cut_course spreads them
 * evenly along a curve, rounds off the result, leans it into its bends and only then adds the
 * jumps, each step building on the one before. Points are read as a ring through around, so an
 * index may run past either end. reversed derives the same lap for whoever drives it the other
 * way.
 */
#include "cartridge/tracks/course.h"

#include <algorithm>
#include <cmath>

namespace cartridge {

using namespace game;

constexpr s32 steps_between_points = 32;
constexpr f32 sharp_bend = 1.0f / 350;        // from here on a road has its whole bank
constexpr s32 table_cuts = 1, ramp_cuts = 2;  // to either side of a jump's middle

template <class T> static T& around(std::vector<T>& ring, s32 number)
{
    // The size is added because % keeps the sign: -1 in a ring of 10 gives 9. The ring must not be
    // empty.
    const s32 size = s32(ring.size());
    return ring[std::size_t((number % size + size) % size)];
}

// The Catmull-Rom curve between b and c.
static Point on_curve(const Point& a, const Point& b, const Point& c, const Point& d, f32 t)
{
    const auto curve = [&](f32 Point::* part) {
        const f32 square = 2 * a.*part - 5 * b.*part + 4 * c.*part - d.*part;
        const f32 cube = 3 * (b.*part - c.*part) + d.*part - a.*part;
        return b.*part + t * (c.*part - a.*part + t * (square + t * cube)) / 2;
    };
    // Width and bank run straight between b and c, so they cannot overshoot; jump stays 0.
    return {curve(&Point::x), curve(&Point::height), curve(&Point::z), std::lerp(b.width, c.width, t),
            std::lerp(b.bank, c.bank, t)};
}

// Points on the curve that lie equally far apart. A jump goes to the one that follows its place.
static std::vector<Point> spread_evenly(std::vector<Point> points)
{
    const auto curve = [&](f32 place) {
        const s32 from = s32(place);
        return on_curve(around(points, from - 1), around(points, from), around(points, from + 1), around(points, from + 2),
                        place - f32(from));
    };
    // The level distance from the start to each step. Entry i * steps_between_points belongs to
    // plan point i, which the jumps rely on below.
    std::vector<f32> distances{0};
    for (s32 step = 0; step < s32(points.size()) * steps_between_points; ++step) {
        const Point from = curve(f32(step) / steps_between_points), to = curve(f32(step + 1) / steps_between_points);
        distances.push_back(distances.back() + std::hypot(to.x - from.x, to.z - from.z));
    }

    // A lap of 1000 gives 33 cuts, 30.3 apart, so no short piece is left at the end.
    const s32 count = s32(std::lround(distances.back() / cut_spacing));
    const f32 spacing = distances.back() / f32(count);
    std::vector<Point> spread;
    for (s32 i = 0; i < count; ++i) {
        const f32 distance = f32(i) * spacing;
        // The last step that begins at or before this distance. If steps 7 and 8 lie at 40 and 50,
        // a distance of 45 becomes step 7.5.
        const auto before = std::ranges::upper_bound(distances, distance) - 1;
        const f32 step = f32(before - distances.begin()) + (distance - before[0]) / (before[1] - before[0]);
        spread.push_back(curve(step / steps_between_points));
    }
    // The curve carries no jumps, so they are set here, on the nearest cut. One that rounds up to
    // the lap's end wraps to the first.
    for (std::size_t i = 0; i < points.size(); ++i)
        around(spread, s32(std::lround(distances[i * steps_between_points] / spacing))).jump = points[i].jump;
    return spread;
}

// The curve's radius leaps at each of its points, which a driver would feel.
static void smooth(std::vector<Point>& points, f32 Point::* part, s32 passes)
{
    for (s32 pass = 0; pass < passes; ++pass) {
        // Read from a copy, or a neighbour already changed would be blended in. A lone 4 among
        // zeros becomes 1, 2, 1.
        std::vector<Point> old = points;
        for (s32 i = 0; i < s32(points.size()); ++i)
            around(points, i).*part = (around(old, i - 1).*part + 2 * around(old, i).*part + around(old, i + 1).*part) / 4;
    }
}

// The angle between two stretches over the length of the first, heights left out: 0.06 radians in
// 30 units is 0.002, a radius of 500. Right turns are above 0.
static f32 bend_at(std::vector<Point>& points, s32 number)
{
    const Point &before = around(points, number - 1), &here = around(points, number), &after = around(points, number + 1);
    const f32 in_x = here.x - before.x, in_z = here.z - before.z, out_x = after.x - here.x, out_z = after.z - here.z;
    return std::atan2(in_z * out_x - in_x * out_z, in_x * out_x + in_z * out_z) / std::hypot(in_x, in_z);
}

// Gives each bank the side of its bend, and lifts the road so that its lower edge keeps the height.
static void lean_into_bends(std::vector<Point>& points)
{
    for (s32 i = 0; i < s32(points.size()); ++i) {
        Point& point = around(points, i);
        // A radius of 700 gives half the planned bank, one of 350 or less all of it.
        point.bank *= std::clamp(bend_at(points, i) / sharp_bend, -1.0f, 1.0f);
    }
    smooth(points, &Point::bank, 20);
    for (Point& point : points) point.height += std::sin(std::abs(point.bank)) * (point.width / 2 + verge_width);
    smooth(points, &Point::height, 6);
}

// A jump of 8 lifts its own cut and the one on either side by 8, the next by 4 and the third by 0.
// Jumps close together add up.
static f32 lift_at(std::vector<Point>& points, s32 number)
{
    constexpr s32 reach = table_cuts + ramp_cuts;
    f32 lift = 0;
    for (s32 away = -reach; away <= reach; ++away)
        lift += around(points, number + away).jump * std::min(f32(reach - std::abs(away)) / ramp_cuts, 1.0f);
    return lift;
}

Course cut_course(std::span<const Point> plan)
{
    std::vector<Point> points = spread_evenly({plan.begin(), plan.end()});
    for (const auto part : {&Point::x, &Point::z, &Point::width}) smooth(points, part, 6);
    lean_into_bends(points);

    Course course;
    for (s32 i = 0; i < s32(points.size()); ++i) {
        const Point &before = around(points, i - 1), &here = around(points, i), &after = around(points, i + 1);
        const Vec3 ahead = unit({after.x - before.x, after.height - before.height, after.z - before.z});
        const Vec3 level = unit({ahead.z, 0, -ahead.x});
        // A bank above 0 lowers the right side, the inside of a right bend.
        const Vec3 right = level * std::cos(here.bank) - Vec3{0, std::sin(here.bank), 0};
        // Added after the smoothing, which would blunt the ramps. ahead and right are taken from
        // the road without it.
        const f32 lift = lift_at(points, i);
        course.cuts.push_back({{here.x, here.height + lift, here.z}, right, ahead, here.width, bend_at(points, i), lift});
    }
    return course;
}

Course reversed(const Course& course)
{
    Course result;
    for (s32 i = 0; i < course.size(); ++i) {
        // Counting back from 0 keeps the starting line first.
        const Cut& cut = course[-i];
        result.cuts.push_back({cut.centre, cut.right * -1, cut.ahead * -1, cut.width, -cut.bend, cut.lift});
    }
    return result;
}

}
