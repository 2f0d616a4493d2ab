/*
 * Gives the scenery repeatable random numbers and its basic meshes. No state is kept between
 * calls: noise blends four values of chance with the help of ease, and the same arguments give the
 * same result. Meshes are returned by value. Since draped works out texture coordinates from
 * positions, a mesh must stand in its final place before it is draped.
 */
#include "cartridge/tracks/scenery/shapes.h"

#include <algorithm>
#include <cmath>

namespace cartridge {

f32 chance(s32 a, s32 b)
{
    u32 bits = u32(a) * 0x9E3779B1 + u32(b) * 0x85EBCA77 + 0x165667B1;
    bits = (bits ^ bits >> 15) * 0x2C1B3C6D;
    bits = (bits ^ bits >> 12) * 0x297A2D39;
    // The upper 24 bits fit an f32 exactly, so the result stays below 1, and chance times a count
    // can serve as an index.
    return f32((bits ^ bits >> 15) >> 8) / (1 << 24);
}

// The ends must differ, since their distance is a divisor.
f32 ease(f32 from, f32 to, f32 value)
{
    const f32 part = std::clamp((value - from) / (to - from), 0.0f, 1.0f);
    return part * part * (3 - 2 * part);
}

// The remainders close the seam: with a period of 24, x = 24 reads the same value as x = 0.
// Coordinates must not be negative, or the remainders would be too.
f32 noise(f32 x, f32 y, s32 period)
{
    const f32 left = std::floor(x), top = std::floor(y), across = ease(0, 1, x - left);
    const auto line = [&](s32 row) {
        return std::lerp(chance(s32(left) % period, row % period), chance((s32(left) + 1) % period, row % period), across);
    };
    return std::lerp(line(s32(top)), line(s32(top) + 1), ease(0, 1, y - top));
}

Mesh lathe(std::span<const Ring> outline, s32 sides)
{
    Mesh mesh;
    for (std::size_t i = 1; i < outline.size(); ++i)
        for (s32 side = 0; side < sides; ++side) {
            const auto corner = [&](const Ring& ring, s32 spoke) {
                // The half step makes a lathe of four sides face along the axes with its sides,
                // not its corners. The remainder puts the last spoke exactly on the first, so that
                // no crack opens.
                const Vec3 outwards = turned(-full_turn * (f32(spoke % sides) + 0.5f) / f32(sides)).right;
                return Corner{outwards * ring.radius + Vec3{0, ring.height, 0}, outline[i - 1].colour};
            };
            mesh.quad(corner(outline[i - 1], side), corner(outline[i - 1], side + 1), corner(outline[i], side + 1),
                      corner(outline[i], side));
        }
    return mesh;
}

Mesh draped(Mesh mesh, f32 texels_in_foot)
{
    constexpr f32 slant = 0.7f;            // so that walls get a pattern too
    constexpr f32 round = 8 * grain_side;  // a vertex can't count the texels of a whole track
    for (Mesh::Triangle& corners : mesh.triangles) {
        for (Corner& corner : corners) {
            corner.s = (corner.position.x + slant * corner.position.y) * texels_in_foot;
            corner.t = (corner.position.z - slant * corner.position.y) * texels_in_foot;
        }
        // The three corners move together by whole multiples of 512 texels, eight grains, so the
        // pattern stays in place. An s of 1300 becomes 1300 - 3 * 512 = -236.
        const f32 first_s = std::round(corners[0].s / round) * round, first_t = std::round(corners[0].t / round) * round;
        for (Corner& corner : corners) corner.s -= first_s, corner.t -= first_t;
    }
    return mesh;
}

Mesh chequers(const Vec3& half, f32 tile, const Colour& one, const Colour& other)
{
    Mesh mesh;
    for (s32 column = 0; column < std::lround(2 * half.x / tile); ++column)
        for (s32 row = 0; row < std::lround(2 * half.z / tile); ++row) {
            const f32 x = f32(column) * tile - half.x, z = f32(row) * tile - half.z, y = half.y;
            const Colour colour = (column + row) % 2 ? one : other;
            mesh.quad({{x, y, z}, colour}, {{x + tile, y, z}, colour}, {{x + tile, y, z + tile}, colour},
                      {{x, y, z + tile}, colour});
        }
    return mesh;
}

Mesh panel(const Vec3& left, const Vec3& right, const Vec3& up, f32 texels_across, f32 texels_up, const Colour& colour)
{
    return Mesh().quad({left, colour, 0, texels_up}, {right, colour, texels_across, texels_up},
                       {right + up, colour, texels_across, 0}, {left + up, colour, 0, 0});
}

Mat3 scaled(f32 width, f32 height) { return {{width, 0, 0}, {0, height, 0}, {0, 0, width}}; }

}
