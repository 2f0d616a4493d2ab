#include "game/track/geometry.h"

namespace game {

extern Routine<Ptr<CollisionCell>(Ptr<CollisionCell> cell, s16 x, s16 z, u16& quadrant)> collision_cell_descend;
extern Routine<u16(Ptr<u8> packed, s32 count, Ptr<u16> numbers)> unpack_vertex_list;
extern Routine<void(Ptr<u8> packed, s32 count, Ptr<u16> numbers, s32 first)> unpack_polygon_list;
extern Routine<s32(const Vec3& edge, const Vec3& point, Vec3& to_edge, f32 squared_radius)> edge_distance_xz;

constexpr Global<Ptr<u8>> vertex_lists{0x80152568}, polygon_lists{0x80152460};
constexpr Global<f32[3]> probe_tolerances{0x80123F70};  // squared: at the closing edge, the first, and all others
constexpr Global<f32> lowest_earlier_height{0x80123F7C};

GAME_ROUTINE(0x800AB638, void, setup_track_data)()
{
    const Ptr<TrackGeometry> file = track_geometry_file;
    const Ptr<TrackPathNode> nodes = (file + 1).as<TrackPathNode>();
    const Ptr<CollisionCell> cells = (nodes + file->path_nodes).as<CollisionCell>();
    const Ptr<TrackPolygon> polygons = (cells + file->cells).as<TrackPolygon>();
    const Ptr<TrackVertex> vertices = (polygons + file->polygons).as<TrackVertex>();
    const Ptr<PathVariant> variants = (vertices + file->vertices).as<PathVariant>();
    const Ptr<u8> lists = (variants + file->variants).as<u8>();

    track_geometry = file;
    track_path_nodes = nodes;
    collision_cells = cells;
    track_polygons = polygons;
    track_vertices = vertices;
    path_variants = variants;
    path_variant_count = file->variants;
    vertex_lists = lists;
    polygon_lists = lists + file->vertex_list_bytes;
}

// The walks end after as many steps as there are cells: a damaged file may lead in a circle.
GAME_ROUTINE(0x800AC9BC, Ptr<CollisionCell>, collision_cell_descend)(Ptr<CollisionCell> cell, s16 x, s16 z, u16& quadrant)
{
    for (s32 steps = track_geometry->cells; steps > 0; --steps) {
        const u16 number = u16((x >= (cell->min_x + cell->max_x) / 2 ? 1 : 0) | (z < (cell->min_z + cell->max_z) / 2 ? 2 : 0));
        if (!(cell->flags & CollisionCell::divided << number)) {
            quadrant = number;
            return cell;
        }
        if (cell->contents[number] == 0) break;
        cell = address_of(collision_cells[cell->contents[number]]);
    }
    return nullptr;
}

GAME_ROUTINE(0x800ACA9C, Ptr<CollisionCell>, collision_cell_find)(Ptr<CollisionCell> cell, s16 x, s16 z, u16& quadrant)
{
    if (!cell) cell = collision_cells;
    for (s32 steps = track_geometry->cells; steps > 0; --steps) {
        if (x >= cell->min_x && x < cell->max_x && z >= cell->min_z && z < cell->max_z)
            return collision_cell_descend(cell, x, z, quadrant);
        if (cell->next < 0) break;
        cell = address_of(collision_cells[cell->next]);
    }
    return nullptr;
}

static s32 halfword_at(Ptr<u8> bytes) { return bytes[0] << 8 | bytes[1]; }

// Each number may be followed by a byte that tells how many more count up from it. Gives the halfword behind the list.
GAME_ROUTINE(0x800AD5D0, u16, unpack_vertex_list)(Ptr<u8> packed, s32 count, Ptr<u16> numbers)
{
    constexpr u8 run_mark = 0xE0;
    for (s32 done = 0; done < count;) {
        const s32 first = halfword_at(packed);
        const bool is_run = count - done >= 2 && packed[2] >= run_mark;
        const s32 last = first + (is_run ? packed[2] - run_mark : 0);
        for (s32 number = first; number <= last && done < count; ++number) numbers[done++] = number;
        packed = packed + (is_run ? 3 : 2);
    }
    return u16(halfword_at(packed));
}

// The three highest bits of each halfword tell how many more numbers count up from it. They arrive in reverse order.
GAME_ROUTINE(0x800ADCE0, void, unpack_polygon_list)(Ptr<u8> packed, s32 count, Ptr<u16> numbers, s32 wanted_first)
{
    constexpr s32 number_bits = 13;
    for (s32 front = 0, back = count; front < back; packed = packed + 2) {
        const s32 first = halfword_at(packed) & ((1 << number_bits) - 1), last = first + (halfword_at(packed) >> number_bits);
        for (s32 number = first; number <= last && front < back; ++number)
            numbers[number == wanted_first ? front++ : --back] = number;
    }
}

static Ptr<u8> list_of(Ptr<CollisionCell> cell, u16 quadrant)
{
    if (!cell) return nullptr;
    const s32 offset = cell->contents[quadrant] + (cell->flags & CollisionCell::far_list << quadrant ? 0x10000 : 0);
    return offset ? address_of(polygon_lists[offset]) : nullptr;
}

PolygonList::PolygonList(Ptr<CollisionCell> cell, u16 quadrant, s32 first)
    : packed(list_of(cell, quadrant)), count(packed ? packed[0] : 0), numbers(count)
{
    if (packed) unpack_polygon_list(packed + 1, count, numbers, first);
}

Outline::Outline(const TrackPolygon& polygon)
    : count(polygon.push & TrackPolygon::vertex_count_bits),
      path_node(unpack_vertex_list(address_of(vertex_lists[polygon.vertex_list]), count, vertices))
{}

GAME_ROUTINE(0x800AD650, void, unpack_q14_matrix)(Mat3& frame, Ptr<s16> packed)
{
    const auto row = [&](s32 first) { return Vec3{f32(packed[first]), f32(packed[first + 1]), f32(packed[first + 2])}; };
    frame = {row(0) * (1 / q14_one), row(3) * (1 / q14_one), row(6) * (1 / q14_one)};
}

// Whether a point lies near an edge that begins at the origin, seen from above.
GAME_ROUTINE(0x800AD4C8, s32, edge_distance_xz, a0, a1, a2, f18)
(const Vec3& edge, const Vec3& point, Vec3& to_edge, f32 squared_radius)
{
    const f32 along = (edge.x * point.x + edge.z * point.z) / (edge.x * edge.x + edge.z * edge.z);
    const Vec3 nearest = along < 0 ? Vec3(zero_vector) : along > 1 ? edge : edge * along;
    to_edge = {nearest.x - point.x, 0, nearest.z - point.z};
    return to_edge.x * to_edge.x + to_edge.z * to_edge.z < squared_radius;
}

static bool is_outside(const Vec3& edge, const Vec3& point) { return edge.x * point.z - edge.z * point.x < 0; }

// As the game does: the first edge that has the point outside decides. Edges count from the closing one.
static Hit outline_test(const Outline& outline, const Vec3& point, const auto& is_near)
{
    const auto beside = [&](s32 number, const Vec3& edge, const Vec3& offset) {
        return is_near(number, edge, offset) ? Hit::NearEdge : Hit::None;
    };
    const Vec3 last = outline.corner(std::max(outline.count - 1, 0));
    if (is_outside(last * -1, point - last)) return beside(0, last, point);
    Vec3 from = outline.corner(1);
    if (is_outside(from, point)) return beside(1, from, point);
    for (s32 corner = 2; corner < outline.count; ++corner) {
        const Vec3 to = outline.corner(corner);
        if (is_outside(to - from, point - from)) return beside(corner, to - from, point - from);
        from = to;
    }
    return Hit::Inside;
}

GAME_ROUTINE(0x800AD734, Hit, polygon_segment_test, a3, s1, s2, fp, s3, s5, s6, s7, f24)
(const TrackPolygon& polygon, const Vec3& start, const Vec3& end, Mat3& frame, Vec3& hit, u16& path_node, s32 exact,
 Vec3& to_edge, f32 squared_radius)
{
    unpack_q14_matrix(frame, polygon.packed_frame());
    const Outline outline(polygon);
    path_node = outline.path_node;

    const Vec3 origin = outline.origin(), from = into_axes(start - origin, frame);
    if (from.y < 0) return Hit::None;
    const Vec3 to = into_axes(end - origin, frame), line = to - from;
    if (to.y > 0) return Hit::None;

    Vec3 crossing = line.y < 0 ? from - line * (from.y / line.y) : from;
    crossing.y = 0;
    const Hit result = outline_test(outline, crossing, [&](s32, const Vec3& edge, const Vec3& offset) {
        return exact <= 0 && edge_distance_xz(edge, offset, to_edge, squared_radius);
    });
    if (result == Hit::None) return result;
    hit = origin + out_of_axes(crossing, frame);
    return result;
}

GAME_ROUTINE(0x800C3AD0, Hit, polygon_probe_test, s4, s2, s0, s7, s5, fp, f20, s6)
(const TrackPolygon& polygon, const Vec3& point, Vec3& local, Mat3& frame, u16& path_node, f32& height, f32 lowest,
 Ptr<Vec3> earlier)
{
    const Outline outline(polygon);
    path_node = outline.path_node;
    unpack_q14_matrix(frame, polygon.packed_frame());
    local = into_axes(point - outline.origin(), frame);
    if (local.y <= lowest || local.y > height) return Hit::None;

    const Hit result = outline_test(outline, local, [](s32 number, const Vec3& edge, const Vec3& offset) {
        Vec3 to_edge;
        return edge_distance_xz(edge, offset, to_edge, probe_tolerances[std::min(number, 2)]) != 0;
    });
    if (result == Hit::None) return result;
    height = local.y;
    if (!earlier || !polygon.is_wall()) return result;
    const f32 earlier_height = into_axes(*earlier - outline.origin(), frame).y;
    return earlier_height <= height || earlier_height < lowest_earlier_height ? Hit::None : result;
}

}
