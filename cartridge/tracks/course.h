// The shape of a course: cuts across its road, from which come both what is driven on and what is seen.
#pragma once

#include "cartridge/models/mesh.h"

#include <span>
#include <vector>

namespace cartridge {

constexpr f32 cut_spacing = 30;  // about: a lap is divided evenly
constexpr f32 verge_width = 12;

// A place through which the road leads.
struct Point {
    f32 x, height, z, width;
    f32 bank = 0;  // how far the road leans into a sharp bend here, in radians
    f32 jump = 0;  // the height of a table with a ramp at either end
};

struct Cut {
    Vec3 centre;
    Vec3 right, ahead;  // of length 1; they rise and lean with the road
    f32 width;
    f32 bend;  // one over the radius, above 0 to the right
    f32 lift;  // how much of its height is a jump's

    Vec3 at(f32 to_the_right, f32 above = 0) const { return centre + right * to_the_right + Vec3{0, above, 0}; }
    f32 outer_edge() const { return width / 2 + verge_width; }
};

// A closed course, whose first cut is the starting line.
struct Course {
    std::vector<Cut> cuts;

    s32 size() const { return s32(cuts.size()); }
    const Cut& operator[](s32 number) const { return cuts[std::size_t((number % size() + size()) % size())]; }
};

Course cut_course(std::span<const Point> points);
Course reversed(const Course& course);

}
