// What is solid on a track: convex polygons, packed small, and a tree of cells that tells which of them lie at a place.
#pragma once

#include "game/library/vector.h"
#include "game/track/path.h"

namespace game {

// Begins the file. Its tables follow in this order, then the cells' lists of polygons.
struct TrackGeometry {
    Small<u16> path_nodes, cells, polygons, vertices, variants, vertex_list_bytes;
    GAP(0x0C, 0x10)
};

// A square of four quadrants. Quadrants 1 and 3 have the higher x, 2 and 3 the lower z.
struct CollisionCell {
    static constexpr u8 divided = 0x01, far_list = 0x10;  // of quadrant 0; the others have the next bits

    Small<s16> next;  // among the cells at the top
    GAP(0x02, 0x03)
    Small<u8> flags;
    Small<s16> min_x, max_x, min_z, max_z;
    Small<u16> contents[4];  // a cell's number, or where a list of polygons begins
};
static_assert(sizeof(CollisionCell) == 20);

enum class Surface : s32 {
    Road,
    Loose1,
    Loose2,
    Water,  // puts a car back on the track, with a splash
    Wrecking,
    Wall,
    Fence,        // a wall through which cameras look
    OutOfBounds,  // puts a car back on the track
    None,         // under a wheel in the air
    Absent = 15,
};

constexpr f32 q14_one = 16384;

constexpr u32 push_strongly = 0x10;
constexpr u32 push_with_object = 0x20;
constexpr u32 push_strength_shift = 11;  // above it stands how strongly, or with which object

struct TrackPolygon {
    static constexpr u16 surface_bits = 0xF;
    static constexpr u16 curved = 0x1000, tube = 0x2000;  // its path node knows the exact shape
    static constexpr u16 slows = 0x8000;
    static constexpr u16 vertex_count_bits = 0xF;  // of `push`

    Small<u16> flags;
    Small<u16> push;         // how it carries cars along
    Small<s16> frame[3][3];  // the second row is the normal
    Small<u16> vertex_list;

    Surface surface() const { return Surface(flags & surface_bits); }
    Ptr<s16> packed_frame() const { return Ptr<s16>(address_of(*this).address + u32(offsetof(TrackPolygon, frame))); }
    bool is_wall() const { return surface() == Surface::Wall || surface() == Surface::Fence; }
    bool is_ground() const { return !is_wall() && surface() != Surface::Absent; }
    bool pushes() const { return push & (push_strongly | push_with_object); }

    // What a wheel learns of it.
    s32 look() const { return flags >> 4 & 0xF; }
    s32 pace() const { return (flags >> 8 & 0xF) * (flags & slows ? -1 : 1); }
    s32 id() const { return pushes() ? push & ((1 << push_strength_shift) - 1) : s32(push); }
};
static_assert(sizeof(TrackPolygon) == 24);

struct TrackVertex {
    Small<s16> x, y, z;
    Small<u16> fractions;  // five bits for each

    Vec3 place() const
    {
        const auto part = [&](s32 whole, s32 shift) { return f32(whole * 32 + (fractions >> shift & 31)) * 0.03125f; };
        return {part(x, 10), part(y, 5), part(z, 0)};
    }
};

// Another place for a polygon, which belongs to an object that not every race has.
struct PathVariant {
    Small<s16> id;
    Small<u16> polygon;
    Small<s16> frame[3][3];
    Small<u16> vertex;
    TrackVertex origin;
};
static_assert(sizeof(PathVariant) == 32);

inline constexpr Global<Ptr<TrackGeometry>> track_geometry_file{0x801526DC}, track_geometry{0x801526F0};
inline constexpr Global<Ptr<CollisionCell>> collision_cells{0x80124EEC};
inline constexpr Global<Ptr<TrackPolygon>> track_polygons{0x801497F8};
inline constexpr Global<Ptr<TrackVertex>> track_vertices{0x8015201C};
inline constexpr Global<Ptr<PathVariant>> path_variants{0x801525EC};
inline constexpr Global<u16> path_variant_count{0x8015267C};

// Finds the tables of `track_geometry_file`.
extern Routine<void()> setup_track_data;

// The undivided cell at a place, or 0. The search begins at `start`, with 0 at the first cell.
extern Routine<Ptr<CollisionCell>(Ptr<CollisionCell> start, s16 x, s16 z, u16& quadrant)> collision_cell_find;

// The whole number at or below a coordinate, as cells count.
inline s16 cell_coordinate(f32 value)
{
    const s32 whole = truncate(value);
    return s16(value < f32(whole) ? whole - 1 : whole);
}

// The numbers of the polygons in a quadrant; none without a cell. `first` comes first, if it is among them.
class PolygonList {
public:
    PolygonList(Ptr<CollisionCell> cell, u16 quadrant, s32 first = -1);

    const Small<u16>* begin() const { return &numbers[0]; }
    const Small<u16>* end() const { return &numbers[count]; }

private:
    const Ptr<u8> packed;
    const s32 count;
    const Local<u16> numbers;
};

// A polygon's corners. The first is a place in the world; the others lie in the polygon's frame, around that origin.
class Outline {
    const Local<u16> vertices{TrackPolygon::vertex_count_bits};

public:
    const s32 count;
    const u16 path_node;

    explicit Outline(const TrackPolygon& polygon);

    Vec3 origin() const { return corner(0); }
    Vec3 corner(s32 number) const { return track_vertices[vertices[number]].place(); }
};

extern Routine<void(Mat3& frame, Ptr<s16> packed)> unpack_q14_matrix;

enum class Hit : s32 { NearEdge = -1, None, Inside };

// Whether a line enters a polygon from its front, and where. Unless `exact`, it may pass an edge by the radius.
extern Routine<Hit(const TrackPolygon& polygon, const Vec3& start, const Vec3& end, Mat3& frame, Vec3& hit, u16& path_node,
                   s32 exact, Vec3& to_edge, f32 squared_radius)>
    polygon_segment_test;

// Whether a point lies over a polygon, higher than `lowest` and at most at `height`, which becomes its own.
// A wall counts only if `earlier`, where there is such a point, lay further before it.
extern Routine<Hit(const TrackPolygon& polygon, const Vec3& point, Vec3& local, Mat3& frame, u16& path_node, f32& height,
                   f32 lowest, Ptr<Vec3> earlier)>
    polygon_probe_test;

}
