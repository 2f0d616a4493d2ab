// The exact shape of curved roads and tubes, where the polygons of a track are only near it.
#pragma once

#include "game/library/vector.h"

namespace game {

struct TrackPolygon;

// A line across a road. With the next one it bounds a segment, whose sides are told in its frame.
struct TrackPathNode {
    struct Line {
        f32 base, slope;

        f32 at(f32 place) const { return base + slope * place; }
    };

    Vec3 position;
    Mat3 frame;
    Vec3 across, left_ahead, right_ahead;
    f32 width, length;
    f32 start_slope, end_slope;
    Line left_edge, right_edge;
    f32 left_rise, right_rise;
    GAP(0x7C, 0x84)
};
static_assert(sizeof(TrackPathNode) == 132);

inline constexpr Global<Ptr<TrackPathNode>> track_path_nodes{0x80152034};

// The road's frame under a point, and the point in that frame. The rows are not quite of length 1.
extern Routine<void(const TrackPolygon&, u16 node, const Vec3& point, Vec3& local, Mat3& frame)> track_path_position;

// The same in a tube, where only the height of `local` is written. From the height `limit` on the frame is not tilted.
extern Routine<void(const TrackPolygon&, u16 node, const Vec3& point, Vec3& local, Mat3& frame, f32 limit)> track_tube_position;

}
