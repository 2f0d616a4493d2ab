/*
 * Turns the faces of a track into the file in which the game finds the ground and walls near a
 * place. Each face becomes a polygon record with its vertices, numbered by its position in the
 * given vector. Then add_cell divides a square world into quadrants, handing down the faces that
 * touches() finds there, until a list is short or a quadrant small. The cells refer to faces by
 * number, so polygons must be written in the same order. At last collision_file joins the separate
 * parts behind a header.
 */
#include "cartridge/tracks/collision.h"

#include "base/errors.h"
#include "game/track/geometry.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace cartridge {

using namespace game;

constexpr s32 world_edge = 1024;
constexpr std::size_t short_list = 12;    // every wheel tests a whole list in every tick
constexpr std::size_t longest_list = 35;  // for which the console's code has room
// The world is 2048 wide, so halving comes down to quadrants of 16 after seven steps.
constexpr s32 smallest_quadrant = 16;
constexpr f32 wall_margin = 6, ground_margin = 0.5f;  // a car that has entered a wall must still find it

namespace {

struct Area {
    s32 left, right, near, far;

    // Bit 0 picks the right half, bit 1 the near one. Of the whole world, quadrant 0 is x from
    // -1024 to 0 and z from 0 to 1024.
    Area quadrant(s32 number) const
    {
        const s32 x = (left + right) / 2, z = (near + far) / 2;
        return {number & 1 ? x : left, number & 1 ? right : x, number & 2 ? near : z, number & 2 ? z : far};
    }
};

struct Polygons {
    // Records point into vertex_lists by byte offset, and those into vertices by index.
    File records, vertices, vertex_lists;
};

struct Cells {
    File records, lists;
};

}

static u16 flags_of(Material material)
{
    constexpr u16 dusty = 2 << 4;
    switch (material) {
    case Material::Verge: return u16(Surface::Loose1) | dusty;
    case Material::Wall: return u16(Surface::Wall);
    case Material::Fence: return u16(Surface::Fence);
    default: return u16(Surface::Road);
    }
}

// Splits each coordinate into a whole part and 32nds, with the three fractions packed into five
// bits each, x uppermost. The shift rounds down, so fractions count upwards for negative values
// too: -1.25 is -40 steps, stored as -2 and 24.
static void add_vertex(File& file, const Vec3& place)
{
    u32 fractions = 0;
    for (const f32 coordinate : {place.x, place.y, place.z}) {
        const s32 steps = s32(std::lround(coordinate * 32));
        file.add<s16>(steps >> 5);
        fractions = fractions << 5 | (steps & 31);
    }
    file.add<u16>(fractions);
}

// The first corner is the origin of the polygon's frame, the second lies on its x axis.
static void add_polygon(Polygons& polygons, const Face& face)
{
    constexpr u32 run = 0xE0;
    // The first two corners must differ, or the x axis has no direction.
    const Vec3 origin = face.corners[0], x = unit(face.corners[1] - origin), y = face.normal(), z = cross(x, y);
    polygons.records.add<u16>(flags_of(face.material), face.corners.size());
    for (const Vec3& row : {x, y, z})
        for (const f32 part : {row.x, row.y, row.z}) polygons.records.add<s16>(std::lround(part * q14_one));
    // Offset and index are read before list and vertices are added, so they name the start of what
    // follows.
    polygons.records.add<u16>(polygons.vertex_lists.size());

    polygons.vertex_lists.add<u16>(polygons.vertices.size() / sizeof(TrackVertex));
    // The count less one shares its byte with the three upper bits, which leaves room for 32
    // corners.
    polygons.vertex_lists.add<u8>(run | (face.corners.size() - 1)).add<u16>(0);
    add_vertex(polygons.vertices, origin);
    // The other corners are stored within the polygon's own plane, where their height is 0.
    for (const Vec3& corner : std::span(face.corners).subspan(1))
        add_vertex(polygons.vertices, {dot(corner - origin, x), 0, dot(corner - origin, z)});
}

// Seen from above, two convex shapes are apart when they are so across one of their edges.
static bool touches(const Face& face, const Area& area)
{
    const f32 margin = face.material == Material::Wall || face.material == Material::Fence ? wall_margin : ground_margin;
    // One reach serves both directions, as areas are square. A quadrant from 0 to 16 takes in road
    // up to 16.5 and walls up to 22.
    const f32 reach = f32(area.right - area.left) / 2 + margin;
    const Vec3 middle{f32(area.left + area.right) / 2, 0, f32(area.near + area.far) / 2};
    const auto apart_along = [&](const Vec3& axis) {
        // How far the widened square extends along the axis. It grows with the axis, so edges need
        // not be brought to length 1.
        const f32 limit = reach * (std::abs(axis.x) + std::abs(axis.z));
        return std::ranges::all_of(face.corners, [&](const Vec3& corner) { return dot(corner - middle, axis) > limit; }) ||
               std::ranges::all_of(face.corners, [&](const Vec3& corner) { return dot(corner - middle, axis) < -limit; });
    };
    if (apart_along({1, 0, 0}) || apart_along({0, 0, 1})) return false;
    // Starting from the last corner includes the edge that closes the shape. An upright edge gives
    // an axis of zero, along which nothing is apart.
    Vec3 last = face.corners.back();
    for (const Vec3& corner : face.corners) {
        if (apart_along({corner.z - last.z, 0, last.x - corner.x})) return false;
        last = corner;
    }
    return true;
}

// Writes the number of polygons, then runs of consecutive ones: the length less one in the upper
// three bits, the first number in the other 13. So 4, 5, 6, 9 becomes the count 4, then 0x4004 and
// 0x0009. Numbers must be below 8192 and in ascending order for runs to form.
static u32 add_list(File& lists, const std::vector<u16>& polygons)
{
    constexpr std::size_t longest_run = 8;
    if (polygons.empty()) return 0;
    if (polygons.size() > longest_list) base::fail("Cartridge: %zu polygons of a track lie in one place", polygons.size());
    const u32 offset = lists.size();
    lists.add<u8>(polygons.size());
    for (std::size_t first = 0, length; first < polygons.size(); first += length) {
        length = 1;
        while (length < longest_run && first + length < polygons.size() && polygons[first + length] == polygons[first] + length)
            ++length;
        lists.add<u16>((length - 1) << 13 | polygons[first]);
    }
    return offset;
}

// Gives the cell's number.
static u32 add_cell(Cells& cells, const Area& area, const std::vector<Face>& faces, const std::vector<u16>& candidates)
{
    // The record is added before those of its quadrants, so the world is cell 0. Recursion adds
    // further records behind it, and contents and flags are set afterwards through this offset.
    const u32 start = cells.records.size();
    cells.records.add<s16>(-1, 0, area.left, area.right, area.near, area.far, 0, 0, 0, 0);
    u32 flags = 0;
    for (s32 number = 0; number < 4; ++number) {
        const Area quadrant = area.quadrant(number);
        std::vector<u16> inside;
        // Testing the parent's candidates is enough, since a quadrant with its margin lies within
        // the parent with the same margin.
        std::ranges::copy_if(candidates, std::back_inserter(inside), [&](u16 face) { return touches(faces[face], quadrant); });
        // A smallest quadrant keeps its list even when it is longer than short_list; add_list
        // fails if it exceeds longest_list.
        const bool divided = inside.size() > short_list && quadrant.right - quadrant.left > smallest_quadrant;
        const u32 contents = divided ? add_cell(cells, quadrant, faces, inside) : add_list(cells.lists, inside);
        if (divided) flags |= CollisionCell::divided << number;
        // The field holds 16 bits, and this flag stands for another 65536: offset 70000 is stored
        // as 4464 with the flag. So lists must start below 131072.
        if (contents >> 16) flags |= CollisionCell::far_list << number;
        cells.records.set(start + u32(offsetof(CollisionCell, contents)) + 2 * u32(number), u16(contents));
    }
    cells.records.set(start + u32(offsetof(CollisionCell, flags)), u8(flags));
    return start / sizeof(CollisionCell);
}

File collision_file(const std::vector<Face>& faces)
{
    Polygons polygons;
    for (const Face& face : faces) add_polygon(polygons, face);

    std::vector<u16> all(faces.size());
    std::iota(all.begin(), all.end(), 0);
    Cells cells;
    cells.lists.add<u8>(0);  // a list at offset 0 would be none
    add_cell(cells, {-world_edge, world_edge, -world_edge, world_edge}, faces, all);

    File file;
    // Cells, polygons and vertices are given as counts, the vertex lists below as bytes. The parts
    // follow in this same order, with the cells' lists last.
    file.add<u16>(0, cells.records.size() / sizeof(CollisionCell), faces.size(),
                  polygons.vertices.size() / sizeof(TrackVertex));
    file.add<u16>(0, polygons.vertex_lists.size(), 0, 0);
    for (const File* const part : {&cells.records, &polygons.records, &polygons.vertices, &polygons.vertex_lists, &cells.lists})
        file.bytes.insert(file.bytes.end(), part->bytes.begin(), part->bytes.end());
    return file;
}

}
