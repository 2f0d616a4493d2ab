// What a line hits on a track, and what lies under a point.
#pragma once

#include "game/track/geometry.h"

namespace game {

constexpr f32 probe_reach = 250;  // ground that lies further below a point is not found
constexpr s32 no_surface = 0xFFFF;

// Of a cell; without one, a place is beyond the track. The search begins at `start`, or else at the first cell.
struct Quadrant {
    Ptr<CollisionCell> cell;
    u16 number = 0;

    Quadrant() = default;
    Quadrant(s32 x, s32 z, Ptr<CollisionCell> start = nullptr) { cell = collision_cell_find(start, x, z, number); }
    explicit Quadrant(const Vec3& place, Ptr<CollisionCell> start = nullptr)
        : Quadrant(cell_coordinate(place.x), cell_coordinate(place.z), start)
    {}
    friend bool operator==(const Quadrant&, const Quadrant&) = default;
};

// The first polygon that a line enters, or 0. Then `end` moves there, and `frame` is the polygon's, with `exact_frame` that
// of the curved road or tube. The line may pass an edge by `radius`, and goes through the kind of surface that is `ignored`.
extern Routine<Ptr<TrackPolygon>(const Vec3& start, Vec3& end, Mat3& frame, f32 radius, s32 exact_frame, s32 ignored)>
    track_segment_cast;

// The nearest ground under a point or a little above it, or 0. The point may be moved by a unit, out of a crack.
extern Routine<Ptr<TrackPolygon>(Vec3& point, Vec3& ground, Mat3& frame)> track_ground_probe;

}
