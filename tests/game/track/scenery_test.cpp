/*
 * Looks at the tracks' meshes from above. One test drops points onto the faces that cars drive on
 * and asks how high the visible scenery lies there, which needs all placed models flattened into
 * one mesh by whole(). The other compares areas: the ground with its full square, and the coarse
 * road with the fine one.
 */
#include "cartridge/tracks/faces.h"
#include "cartridge/tracks/scenery.h"
#include "cartridge/tracks/scenery/road.h"

#include <gtest/gtest.h>

using namespace cartridge;

namespace {

// Children are gathered first, in their parent's own frame, and then moved together with its mesh,
// so nested positions and axes add up. Entry 0 of each model is the one taken.
Mesh whole(const ModelFile& file, const std::vector<Placed>& places)
{
    Mesh mesh;
    for (const Placed& place : places)
        mesh.add(whole(file, place.children).add(file.models.at(place.model)[0].mesh), place.position, place.axes);
    return mesh;
}

// How far above the point lies the highest thing that faces upwards, of those that a car could meet.
f32 highest_over(const Mesh& mesh, const Vec3& point)
{
    // What lies 18 or more above the point is passed over. If nothing is found the result is -18,
    // which the test below takes for a hole.
    constexpr f32 headroom = 18;
    const auto left_of = [&](const Corner& from, const Corner& to) {
        return cross(to.position - point, from.position - point).y;
    };
    f32 highest = -headroom;
    for (const auto& [a, b, c] : mesh.triangles) {
        // The three values add up to normal.y, so a triangle that faces down cannot pass. A point
        // right on an edge still counts.
        if (left_of(a, b) < 0 || left_of(b, c) < 0 || left_of(c, a) < 0) continue;
        const Vec3 normal = cross(c.position - a.position, b.position - a.position);
        // This is the upright distance to the triangle's plane: a point at height 2 under a level
        // triangle at 5 gives 3.
        const f32 height = dot(a.position - point, normal) / normal.y;
        if (height < headroom) highest = std::max(highest, height);
    }
    return highest;
}

}

// A hole, a hill that reaches over the road and a tree on it all show here.
TEST(Scenery, ShowsTheGroundThatCarsDriveOnAndNothingInTheirWay)
{
    for (const Track& track : tracks()) {
        if (track.layout == Layout::Circuit && track.light == Light::Evening) continue;
        const Scenery scenery = scenery_of(track);
        const Mesh seen = whole(scenery.file, scenery.places);
        const std::vector<Face> faces = faces_of(track);
        for (std::size_t i = 0; i < faces.size(); i += 3) {
            // The weights add up to 1 and are all positive, so the point lies inside the face and
            // off its edges; being unequal, they also avoid its centre.
            const Vec3 point = faces[i].corners[0] * 0.23f + faces[i].corners[1] * 0.46f + faces[i].corners[2] * 0.31f;
            const bool may_be_under_a_mound = track.layout == Layout::Square && faces[i].material == Material::Road;
            // Steep faces are no ground to compare heights on.
            if (faces[i].normal().y < 0.5f) continue;
            const f32 height = highest_over(seen, point);
            EXPECT_TRUE(height > -0.4f && (height < 0.4f || may_be_under_a_mound))
                << track.name << " at " << point.x << ", " << point.z << ": " << height;
        }
    }
}

// Seen from above, a crack takes from a mesh's area, and a fold adds to it.
TEST(Scenery, LeavesNoCracksWhereItIsCoarse)
{
    const auto area_of = [](const Mesh& mesh) {
        f64 area = 0;
        for (const auto& [a, b, c] : mesh.triangles)
            area += std::abs(cross(c.position - a.position, b.position - a.position).y) / 2;
        return area;
    };
    for (const Track& track : tracks()) {
        if (track.layout != Layout::Circuit || track.light == Light::Evening) continue;
        const Land land(track);
        const Mesh ground = land.mesh();
        // The first corner lies on the border of a square around the origin: an x of -500 means a
        // side of 1000 and an area of 1000000.
        const f64 side = -2 * ground.triangles[0][0].position.x;
        EXPECT_NEAR(area_of(ground), side * side, 100) << track.name;

        const auto road = [&](bool is_coarse) {
            Stretch stretch = stretch_of_road(track, land, 0, track.course.size(), is_coarse);
            return area_of(stretch.asphalt.add(stretch.trim));
        };
        // Coarse and fine road may differ by 2 percent, as fewer corners follow a bend less
        // closely.
        EXPECT_NEAR(road(true) / road(false), 1, 0.02) << track.name;
    }
}
