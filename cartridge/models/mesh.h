// Triangles, and the bodies that are made of them. x is right, y up and z ahead; a unit is a foot.
#pragma once

#include "cartridge/models/images.h"
#include "game/library/vector.h"

#include <array>
#include <numbers>

namespace cartridge {

using game::Mat3;
using game::Vec3;

struct Corner {
    Vec3 position;
    Colour colour{};
    f32 s = 0, t = 0;  // in texels, at most 1023
};

constexpr f32 pi = std::numbers::pi_v<f32>;

Vec3 unit(const Vec3& v);
Mat3 turned(f32 angle);  // around y, from z towards x
constexpr Mat3 mirrored{{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

// Seen from the front, corners run counter-clockwise. Backs are not drawn.
class Mesh {
public:
    using Triangle = std::array<Corner, 3>;
    std::vector<Triangle> triangles;

    Mesh& triangle(const Corner& a, const Corner& b, const Corner& c);  // left out when it has no area
    Mesh& quad(const Corner& a, const Corner& b, const Corner& c, const Corner& d);
    Mesh& box(const Vec3& low, const Vec3& high, const Colour& colour);
    Mesh& cone(const Vec3& base, f32 radius, f32 top_radius, f32 height, s32 sides, const Colour& colour);  // upright
    Mesh& ball(const Vec3& centre, f32 radius, s32 sides, const Colour& colour);

    // Joins rows of equal length. Seen from the front, a row runs to the right and the next one lies above it.
    Mesh& loft(const std::vector<std::vector<Corner>>& rows);

    Mesh& add(const Mesh& part, const Vec3& place = {}, const Mat3& axes = turned(0));

    // Darkens what is turned from the sun. Faces that meet at less than the crease, in radians, are lit as one round surface.
    Mesh& bake_light(const Vec3& to_sun, f32 ambient, f32 crease = 0);
    std::vector<Vec3> normals(f32 crease) const;  // three for each triangle
};

}
