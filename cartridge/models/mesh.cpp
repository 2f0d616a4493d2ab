#include "cartridge/models/mesh.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

namespace cartridge {

// Outwards, and the longer the larger the triangle is.
static Vec3 outwards(const Mesh::Triangle& corners)
{
    return cross(corners[2].position - corners[0].position, corners[1].position - corners[0].position);
}

Vec3 unit(const Vec3& v) { return dot(v, v) > 0 ? v * (1 / std::sqrt(dot(v, v))) : v; }

Mat3 turned(f32 angle) { return {{std::cos(angle), 0, -std::sin(angle)}, {0, 1, 0}, {std::sin(angle), 0, std::cos(angle)}}; }

Mesh& Mesh::triangle(const Corner& a, const Corner& b, const Corner& c)
{
    if (const Vec3 area = outwards({a, b, c}); dot(area, area) > 1e-10f) triangles.push_back({a, b, c});
    return *this;
}

Mesh& Mesh::quad(const Corner& a, const Corner& b, const Corner& c, const Corner& d)
{
    return triangle(a, b, c).triangle(a, c, d);
}

Mesh& Mesh::box(const Vec3& low, const Vec3& high, const Colour& colour)
{
    const auto at = [&](s32 i) {
        return Corner{{(i & 1 ? high : low).x, (i & 2 ? high : low).y, (i & 4 ? high : low).z}, colour};
    };
    constexpr s32 faces[][4] = {{0, 1, 3, 2}, {1, 5, 7, 3}, {5, 4, 6, 7}, {4, 0, 2, 6}, {2, 3, 7, 6}, {4, 5, 1, 0}};
    for (const auto& [a, b, c, d] : faces) quad(at(a), at(b), at(c), at(d));
    return *this;
}

Mesh& Mesh::cone(const Vec3& base, f32 radius, f32 top_radius, f32 height, s32 sides, const Colour& colour)
{
    std::vector<std::vector<Corner>> rings;
    for (const auto& [width, y] : {std::pair(0.0f, 0.0f), {radius, 0}, {top_radius, height}, {0, height}}) {
        std::vector<Corner>& ring = rings.emplace_back();
        for (s32 i = 0; i <= sides; ++i) {
            const f32 angle = 2 * std::numbers::pi_v<f32> * f32(i % sides) / f32(sides);
            ring.push_back({base + Vec3{width * std::cos(angle), y, width * std::sin(angle)}, colour});
        }
    }
    return loft(rings);
}

Mesh& Mesh::ball(const Vec3& centre, f32 radius, s32 sides, const Colour& colour)
{
    const f32 step = 2 * std::numbers::pi_v<f32> / f32(sides);
    std::vector<std::vector<Corner>> rings;
    for (s32 ring = 0; ring <= sides / 2; ++ring) {
        const Vec3 spoke{radius * std::sin(step * f32(ring)), -radius * std::cos(step * f32(ring)), 0};
        rings.emplace_back();
        for (s32 i = 0; i <= sides; ++i)
            rings.back().push_back({centre + Vec3{0, spoke.y, 0} + turned(-step * f32(i % sides)).right * spoke.x, colour});
    }
    return loft(rings);
}

Mesh& Mesh::loft(const std::vector<std::vector<Corner>>& rows)
{
    for (std::size_t y = 0; y + 1 < rows.size(); ++y)
        for (std::size_t x = 0; x + 1 < rows[y].size(); ++x)
            quad(rows[y][x], rows[y][x + 1], rows[y + 1][x + 1], rows[y + 1][x]);
    return *this;
}

Mesh& Mesh::add(const Mesh& part, const Vec3& place, const Mat3& axes)
{
    const bool mirrors = dot(cross(axes.right, axes.up), axes.forward) < 0;
    for (Triangle corners : std::vector(part.triangles)) {  // a copy, since the part may be this mesh
        for (Corner& corner : corners) {
            const Vec3 own = corner.position;
            corner.position = place + axes.right * own.x + axes.up * own.y + axes.forward * own.z;
        }
        if (mirrors) std::swap(corners[1], corners[2]);
        triangles.push_back(corners);
    }
    return *this;
}

std::vector<Vec3> Mesh::normals(f32 crease) const
{
    const auto key = [](const Vec3& v) {
        return std::array{std::lround(v.x * 64), std::lround(v.y * 64), std::lround(v.z * 64)};
    };
    std::map<std::array<long, 3>, std::vector<Vec3>> faces_at;
    for (const Triangle& corners : triangles)
        for (const Corner& corner : corners) faces_at[key(corner.position)].push_back(unit(outwards(corners)));

    std::vector<Vec3> result;
    for (const Triangle& corners : triangles) {
        const Vec3 own = unit(outwards(corners));
        for (const Corner& corner : corners) {
            Vec3 sum{};
            for (const Vec3& other : faces_at[key(corner.position)])
                if (dot(own, other) > std::cos(crease) - 1e-4f) sum += other;
            result.push_back(unit(sum));
        }
    }
    return result;
}

Mesh& Mesh::bake_light(const Vec3& to_sun, f32 ambient, f32 crease)
{
    const std::vector<Vec3> all = normals(crease);
    auto normal = all.begin();
    for (Triangle& corners : triangles)
        for (Corner& corner : corners)
            corner.colour = corner.colour * (ambient + (1 - ambient) * std::max(dot(*normal++, unit(to_sun)), 0.0f));
    return *this;
}

}
