/*
 * Builds the solid faces of a track from its layout. A square gets a tiled floor, four fences and
 * its mounds; other layouts get a road between successive cuts, with verges and fences unless it
 * is a causeway. Each helper lists corners counter-clockwise as seen from the side a car can
 * touch, and that order decides which way a face looks.
 */
#include "cartridge/tracks/faces.h"

#include <cmath>

namespace cartridge {

using namespace game;
using Faces = std::vector<Face>;

constexpr f32 wall_depth = 6;  // below the ground, for cars whose springs give way
constexpr f32 circuit_fence = 40, square_fence = 250;

// Four corners need not lie in one plane.
static void add_triangles(Faces& faces, Material material, const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& d)
{
    // Both halves start at a and share the edge to c, so they keep the winding of the four
    // corners.
    faces.push_back({material, {a, b, c}});
    faces.push_back({material, {a, c, d}});
}

// left and right are meant as seen from the track; swapped, the fence would face outwards. Its
// sides are upright, so one flat face is enough.
static void add_fence(Faces& faces, const Vec3& left, const Vec3& right, f32 height)
{
    const Vec3 down{0, -wall_depth, 0}, up{0, height, 0};
    faces.push_back({Material::Fence, {left + down, right + down, right + up, left + up}});
}

static void add_road(Faces& faces, const Cut& near, const Cut& far)
{
    // A road 40 wide has its edges at -20, -10, 0, 10 and 20.
    const auto edge = [](const Cut& cut, s32 strip) { return cut.at(cut.width * (f32(strip) / road_strips - 0.5f)); };
    for (s32 strip = 0; strip < road_strips; ++strip)
        add_triangles(faces, Material::Road, edge(near, strip), edge(near, strip + 1), edge(far, strip + 1), edge(far, strip));
}

// The one on the right. That on the left is the same for whoever comes the other way.
static void add_roadside(Faces& faces, const Cut& near, const Cut& far)
{
    const Vec3 near_edge = near.at(near.outer_edge()), far_edge = far.at(far.outer_edge());
    add_triangles(faces, Material::Verge, near.at(near.width / 2), near_edge, far_edge, far.at(far.width / 2));
    // To someone on the road who turns to the right, the far edge is on the left.
    add_fence(faces, far_edge, near_edge, circuit_fence);
}

static Faces road_faces(const Track& track)
{
    // The right side of the reversed course is the left of this one. back[i] is not beside
    // course[i], but over a whole lap each stretch is met once.
    const Course &course = track.course, back = reversed(course);
    Faces faces;
    for (s32 i = 0; i < course.size(); ++i) {
        add_road(faces, course[i], course[i + 1]);
        if (track.layout == Layout::Causeway) continue;
        add_roadside(faces, course[i], course[i + 1]);
        add_roadside(faces, back[i], back[i + 1]);
    }
    return faces;
}

Faces faces_of(const Mound& mound)
{
    const Vec3 middle{mound.x, 0, mound.z};
    const Vec3 ahead{std::sin(mound.heading), 0, std::cos(mound.heading)}, right{ahead.z, 0, -ahead.x};
    std::vector<Vec3> foot, top;
    // Near left, near right, far right, far left: counter-clockwise from above. The height depends
    // on the side alone, so the top stays flat even when it tilts.
    for (const auto& [across, along] : {std::pair(-0.5f, -0.5f), {0.5f, -0.5f}, {0.5f, 0.5f}, {-0.5f, 0.5f}}) {
        const Vec3 up{0, across < 0 ? mound.left_height : mound.right_height, 0};
        foot.push_back(middle + right * (across * mound.width) + ahead * (along * mound.length));
        top.push_back(middle + right * (across * mound.top_width) + ahead * (along * mound.top_length) + up);
    }

    Faces faces{{Material::Ramp, top}};
    const Vec3 down{0, -wall_depth, 0};
    for (std::size_t i = 0, next = 1; i < foot.size(); ++i, next = (i + 1) % foot.size()) {
        // Only the widths are compared. A narrower top makes all four sides slopes, split in two
        // because unequal heights can twist them; otherwise the sides are walls that begin below
        // the ground.
        if (mound.top_width < mound.width) add_triangles(faces, Material::Ramp, foot[i], foot[next], top[next], top[i]);
        else faces.push_back({Material::Wall, {foot[i] + down, foot[next] + down, top[next], top[i]}});
    }
    return faces;
}

static Faces square_faces(const Track& track)
{
    const f32 edge = track.half_side;
    Faces faces;
    // A half side of 500 gives 10 by 10 tiles. The floor also runs on beneath the mounds.
    for (f32 x = -edge; x < edge; x += tile_size) {
        const f32 end_x = x + tile_size;
        for (f32 z = -edge; z < edge; z += tile_size)
            faces.push_back({Material::Road, {{x, 0, z}, {end_x, 0, z}, {end_x, 0, z + tile_size}, {x, 0, z + tile_size}}});
    }
    // In this order each fence looks inwards.
    const Vec3 corners[] = {{-edge, 0, edge}, {edge, 0, edge}, {edge, 0, -edge}, {-edge, 0, -edge}};
    for (s32 side = 0; side < 4; ++side) add_fence(faces, corners[side], corners[(side + 1) % 4], square_fence);
    for (const Mound& mound : track.mounds)
        for (const Face& face : faces_of(mound)) faces.push_back(face);
    return faces;
}

Faces faces_of(const Track& track) { return track.layout == Layout::Square ? square_faces(track) : road_faces(track); }

}
