/*
 * Places a world point on the segment between a path node and the node after it, then builds the
 * frame of the surface there. Both position routines first bring the point into the start node's
 * own frame. For a road, the shares along and across the segment drive nested blends of the two
 * nodes, and a cubic bulge shifts the origin. For a tube, the point is compared with a flat band
 * and two half circles, and the frame is turned until its up axis points inwards.
 */
#include "game/track/path.h"

#include "game/library/rotations.h"
#include "game/track/geometry.h"

#include <cmath>

namespace game {

extern Routine<void(Vec3& local, const Mat3& frame, const Vec3& point, const Vec3& origin)> frame_point_to_local;
extern Routine<void(const Vec3& from, const Vec3& to, f32 part, Vec3& result)> vec3_lerp;

// Nearer than this to the middle of a half circle, the direction to the wall is too uncertain to
// tilt a frame by.
constexpr Global<f32> smallest_corner_distance{0x80123BFC};

namespace {

// A node of a tube, whose section is a flat band above and below with a half circle at either side.
struct TubeNode {
    // Tube nodes lie in the array of TrackPathNode. Position and frame share its offsets, but the
    // floats from 0x54 on have another meaning.
    Vec3 position;
    Mat3 frame;
    GAP(0x30, 0x54)
    f32 half_width, half_band;
    f32 offset, length;
};

}

GAME_ROUTINE(0x800ACB74, void, frame_point_to_local, a1, a2, a3, t0)
(Vec3& local, const Mat3& frame, const Vec3& point, const Vec3& origin)
{
    mat3_transpose_transform_vec3(point - origin, local, frame);
}

GAME_ROUTINE(0x800ACBC4, void, vec3_lerp)(const Vec3& from, const Vec3& to, f32 part, Vec3& result)
{
    result = from * (1 - part) + to * part;
}

// In the last bit this is not from + (to - from) * part, and recorded races are driven on these roads.
static f32 mix(f32 from, f32 to, f32 part) { return from * (1 - part) + to * part; }

static Vec3 mix(const Vec3& from, const Vec3& to, f32 part)
{
    Vec3 result;
    vec3_lerp(from, to, part, result);
    return result;
}

static Ptr<TrackPathNode> path_node(s32 number) { return address_of(track_path_nodes[number]); }
static Ptr<TrackPathNode> node_behind(s32 number)
{
    // The path is a ring: with 10 nodes, node 9 is followed by node 0.
    return path_node(number + 1 < track_geometry->path_nodes ? number + 1 : 0);
}

GAME_ROUTINE(0x800ACC18, void, track_path_position)(const TrackPolygon&, u16 node, const Vec3& point, Vec3& local, Mat3& frame)
{
    const TrackPathNode &start = *path_node(node), &end = *node_behind(node);
    Vec3 place;
    frame_point_to_local(place, start.frame, point, start.position);

    // Both run from 0 to 1 over the segment.
    const f32 length = start.length + (start.end_slope - start.start_slope) * place.x;
    // The end lines may be oblique, so the length depends on x: length 100, slopes 0 and 0.1 and x
    // 10 give 101, and z 50.5 is then halfway.
    const f32 along = (place.z - start.start_slope * place.x) / length;
    // 0 is the left edge, 0.5 the middle and 1 the right edge. The left edge must be a negative x:
    // -10 with an edge at -20 gives 0.25.
    const f32 across = place.x > 0 ? 0.5f + 0.5f * place.x / start.right_edge.at(place.z)
                                   : 0.5f - 0.5f * place.x / start.left_edge.at(place.z);

    const auto ahead_at = [&](const TrackPathNode& line) { return mix(line.left_ahead, line.right_ahead, across); };
    const Vec3 ahead = mix(ahead_at(start), ahead_at(end), along), right = mix(start.across, end.across, along);
    const Vec3 up = cross(ahead, right);
    frame = {right, up, ahead};

    // Between its two lines the road bulges as a cubic curve.
    const auto place_on = [&](const TrackPathNode& line) {
        return line.position + line.across * (line.width * (across - 0.5f));
    };
    const f32 first = mix(start.left_rise, start.right_rise, across), last = mix(end.left_rise, end.right_rise, across);
    const f32 square = along * along;
    // Zero at both ends, with slopes `first` and -`last` there. Both at 0.1 over a length of 100
    // give 2.5 in the middle.
    const f32 bulge = length * ((first - last) * (square * along) - (2 * first - last) * square + first * along);
    frame_point_to_local(local, frame, point, mix(place_on(start), place_on(end), along) - up * bulge);
}

static void turn_over(Mat3& frame) { mat3_rotate_z_sincos(0, -1, frame); }

// Pitches a frame along a wall that moves away by `change` over `length`.
static void pitch(Mat3& frame, f32 change, f32 length)
{
    const f32 slant = std::sqrt(change * change + length * length);
    mat3_rotate_x_sincos(-change / slant, length / slant, frame);
}

static void tilt_to_corner(Mat3& frame, const TubeNode& start, const TubeNode& end, f32 x, f32 y, f32 distance)
{
    const f32 band_change = end.half_band - start.half_band, radius_change = end.half_width - start.half_width - band_change;
    if (std::abs(radius_change) > 1) pitch(frame, radius_change, start.length);
    // Up now points from the wall to the middle of the half circle: x 3, y -4 and distance 5 give
    // sine -0.6 and cosine 0.8. Rotations don't commute, so the pitches must stay on their sides
    // of this turn.
    mat3_rotate_z_sincos(-x / distance, -y / distance, frame);
    if (std::abs(band_change) > 1) pitch(frame, std::abs(x) * band_change / distance, start.length);
    if (std::abs(radius_change) > 1) pitch(frame, -radius_change, start.length);
}

GAME_ROUTINE(0x800AD128, void, track_tube_position)
(const TrackPolygon&, u16 node, const Vec3& point, Vec3& local, Mat3& frame, f32 limit)
{
    constexpr f32 wall_thickness = 2.5f;
    const TubeNode &start = *path_node(node).as<TubeNode>(), &end = *node_behind(node).as<TubeNode>();
    mat3_copy(start.frame, frame);
    Vec3 place;
    frame_point_to_local(place, start.frame, point, start.position);

    const f32 along = (place.z < 0 ? 0 : std::min(place.z, start.length)) / start.length;
    const f32 band = mix(start.half_band, end.half_band, along);
    const f32 radius = mix(start.half_width, end.half_width, along) - band - wall_thickness;

    // From the middle of the tube.
    const bool upright = frame.up.y >= 0;
    if (!upright) turn_over(frame);
    const f32 x = upright ? start.offset + place.x : -(start.offset + place.x);
    // The floor is at y = -radius either way. With radius 27.5 it lies at place.y 0 when upright,
    // and at 60 when turned over.
    const f32 y = upright ? place.y - radius : radius - place.y + 2 * wall_thickness;

    if (x >= -band && x <= band) {
        // The height counts from the nearer of floor and ceiling; above the middle the ceiling
        // serves as the ground.
        local.y = radius - std::abs(y);
        if (y > 0) turn_over(frame);
        return;
    }
    const f32 beside = x > band ? x - band : x + band, distance = std::sqrt(y * y + beside * beside);
    local.y = radius - distance;
    if (distance >= smallest_corner_distance && local.y < limit) tilt_to_corner(frame, start, end, beside, y, distance);
}

}
