#include "game/vehicle/physics/contact.h"

#include "game/core/race_rules.h"
#include "game/scene/nodes.h"
#include "game/sound/system.h"
#include "game/track/queries.h"
#include "game/vehicle/physics/car_body.h"
#include "game/vehicle/placement.h"
#include "game/vehicle/slots.h"

#include <algorithm>
#include <bitset>
#include <cmath>

namespace game {

namespace {

struct Contact {
    Ptr<TrackPolygon> polygon;  // null while there is none
    Mat3 frame;
    Small<s16> point, edge;  // of the box
    f32 depth;
};

// What of a car can hit the track: its four corners and four points below them, in the frame of a polygon.
constexpr s32 box_points = 8, box_edges = 8;
using Box = std::array<Vec3, box_points>;

// An edge of the box that goes through a polygon's plane.
struct Crossing {
    Vec3 place;
    Vec3 inwards;  // the whole edge, towards its end behind the plane
    f32 share;     // of it that is behind the polygon
};

}

constexpr Global<u8[box_points]> wheel_of_point{0x801174C4};
constexpr Global<u8[box_edges]> edge_starts{0x801174CC}, edge_ends{0x801174D4};
constexpr Global<Contact> no_contact{0x801174DC};
constexpr Global<f32> level_ground{0x80123F8C};  // how well it agrees with the car's up axis

constexpr Global<f32> contact_scale{0x80123F54};
constexpr Global<f32> wall_friction{0x80123F58}, ground_friction{0x80123F5C};
constexpr Global<f32> computer_head_on_damping{0x80123F60}, computer_damping{0x80123F64};
constexpr Global<f32> player_head_on_damping{0x80123F68}, player_damping{0x80123F6C};

constexpr f32 deepest_wheel = -5.0f;   // under the ground
constexpr u32 most_polygons = 0x2008;  // that a cell's list can name

extern Routine<void(CarRecord& car, const Contact& contact)> car_apply_contact;
extern Routine<void(CarRecord& car, const TrackPolygon& polygon, Contact& pending)> track_polygon_contact;

static void push_out(CarRecord& car, const Vec3& push)
{
    car.world_position += push;
    car.shown_position += push;
    for (Vec3& corner : car.world_corner) corner += push;
    for (Vec3& mount : car.world_mount) mount += push;
}

// Moves the car out of a polygon, and brakes the corner that touches it.
GAME_ROUTINE(0x800C36A0, void, car_apply_contact, s1, s2)(CarRecord& car, const Contact& contact)
{
    const TrackPolygon& polygon = *contact.polygon;
    const s32 w = wheel_of_point[contact.point];
    push_out(car, contact.frame.up * contact.depth);
    car.state |= car_touches_track;

    const Vec3 velocity =
        into_axes(out_of_axes(car.velocity + cross(car.corner[w], car.angular_velocity), car.orientation), contact.frame);
    const f32 scale = contact_scale / car.mass;
    const bool slippery = polygon.is_wall() || polygon.flags & TrackPolygon::tube;
    const f32 friction = (slippery ? wall_friction : ground_friction) * scale * car.tick_rate;
    const f32 head_on = std::abs(dot(car.orientation.forward, contact.frame.up));
    const f32 damping = car.driver == Driver::Computer ? computer_damping + computer_head_on_damping * head_on
                                                       : player_damping + player_head_on_damping * head_on;
    const Vec3 braking{-velocity.x * friction, -velocity.y * scale * car.tick_rate * damping, -velocity.z * friction};
    const Vec3 force = into_axes(out_of_axes(braking, contact.frame), car.orientation);

    // A wall that is only grazed doesn't tip a flying car over.
    constexpr f32 grazing = 4000.0f;
    if (polygon.is_wall() && car.surface[w] == Surface::None && std::abs(force.z) < grazing && std::abs(force.y) < grazing) {
        car.external_force.z += force.z;
        car.collision_force[w].x += force.x;
    } else {
        car.collision_force[w] += force;
    }
}

static void touch_surface(CarRecord& car, Surface surface, bool splash_is_heard)
{
    const PlayerRecord& player = players[car.index];
    if (player.race_state != RaceState::Races || player.wreck_state != WreckState::None || car.scripted_step != -1) return;

    if (surface == Surface::Wrecking) {
        if (!car.wrecked) post_mode_player_event(car.index, car.index, -1);  // once, not for each wheel
        car.wrecked = 1;
    } else if (surface == Surface::Water || surface == Surface::OutOfBounds) {
        car.reset_by_surface = 1;
        respawn_car(car.index, true);
        // As the game does: it is always the first player's sound.
        if (surface == Surface::Water && splash_is_heard && player.wreck_state == WreckState::Respawns && race_sounds_enabled)
            start_sound(splash_sound, 0, 1, 2);
    }
}

// A car that stands on a polygon has its wheels there, so its box is flat.
static Box box_in(const CarRecord& car, const TrackPolygon& polygon, const Vec3& origin, const Mat3& frame)
{
    const f32 height = polygon.is_wall() ? -3.0f : dot(car.orientation.up, frame.up) >= level_ground ? -0.5f : -4.5f;
    const Vec3 down = into_axes(car.orientation.up, frame) * height;
    Box box;
    for (u32 i = 0; i < 4; ++i) {
        box[i] = into_axes(car.world_corner[wheel_of_point[i]] - origin, frame);
        box[i + 4] = box[i] + down;
    }
    return box;
}

static Crossing cross_plane(const Vec3& start, const Vec3& end)
{
    const Vec3 edge = end - start;
    const f32 before = std::abs(start.y / edge.y);
    const Vec3 place = start + edge * before;
    return edge.y <= 0.0f ? Crossing{place, edge, 1.0f - before} : Crossing{place, start - end, before};
}

// Whether the crossing lies inside the outline. What leaves the outline behind the plane doesn't count for its share.
static bool clip(Crossing& crossing, const Outline& outline)
{
    const s32 corners = std::max(outline.count, 2);
    Vec3 from{};
    for (s32 i = 1; i <= corners; ++i) {
        Vec3 to = i < corners ? outline.corner(i) : Vec3{};
        if (i == 1) to.z = 0.0f;
        // The first and the last edge from the origin, as the game does: ghosts drive by the last bit.
        const Vec3 side = i == 1 ? Vec3{f32((to.x > 0.0f) - (to.x < 0.0f)), 0.0f, 0.0f} : to - from;
        const Vec3 offset = crossing.place - (i < corners ? from : Vec3{});
        const f32 outside = offset.x * side.z - offset.z * side.x;
        if (outside > 0.0f) return false;

        const f32 leaving = side.x * crossing.inwards.z - side.z * crossing.inwards.x;
        if (leaving != 0.0f && outside / leaving > 0.0f) crossing.share = std::min(crossing.share, outside / leaving);
        from = to;
    }
    return true;
}

static bool approaches(const CarRecord& car, s32 point, const Mat3& frame)
{
    const s32 w = wheel_of_point[point];
    return dot(frame.up, car.world_corner[w] - car.last_world_corner[w]) < 0.0f;
}

static void find_deepest_contact(CarRecord& car, const TrackPolygon& polygon, Contact& deepest)
{
    const Outline outline(polygon);
    unpack_q14_matrix(deepest.frame, polygon.packed_frame());
    const Box box = box_in(car, polygon, outline.origin(), deepest.frame);

    for (s32 edge = 0; edge < box_edges; ++edge) {
        const u8 start = edge_starts[edge], end = edge_ends[edge];
        if (!(box[start].y * box[end].y < 0.0f)) continue;
        Crossing crossing = cross_plane(box[start], box[end]);
        if (!clip(crossing, outline)) continue;

        touch_surface(car, polygon.surface(), car_slots[car.index].control == Control::Player);
        if (polygon.surface() == Surface::Water) return;

        const f32 depth = std::abs(crossing.inwards.y * crossing.share);
        const s32 point = -box[start].y / box[end].y < 1.0f ? start : end;
        if (depth <= deepest.depth || !approaches(car, point, deepest.frame)) continue;
        deepest.polygon = Ptr<TrackPolygon>(address_of(polygon).address);
        deepest.point = point, deepest.edge = edge, deepest.depth = depth;
    }
}

// A contact waits until there is a second one. Then the shallower is resolved, which may end the other too.
GAME_ROUTINE(0x800C5644, void, track_polygon_contact)(CarRecord& car, const TrackPolygon& polygon, Contact& pending)
{
    const Local<Contact> found;
    find_deepest_contact(car, polygon, *found);
    if (!found->polygon) return;
    if (!pending.polygon) {
        pending = *found;
        return;
    }
    const bool is_shallower = found->depth <= pending.depth;
    const Ptr<TrackPolygon> deeper = is_shallower ? pending.polygon : found->polygon;
    car_apply_contact(car, is_shallower ? *found : pending);
    pending.polygon = nullptr;
    track_polygon_contact(car, *deeper, pending);
}

static void touch_tube(CarRecord& car, Ptr<TrackPolygon> tube, Contact& contact)
{
    for (s32 point = 0; point < 4; ++point) {
        const s32 w = wheel_of_point[point];
        Vec3 local{};
        u16 node = 0;
        f32 height = probe_reach;
        const Ptr<Vec3> earlier = address_of(car.last_world_corner[w]);
        if (polygon_probe_test(*tube, car.world_corner[w], local, contact.frame, node, height, deepest_wheel, earlier) ==
            Hit::None)
            continue;

        track_tube_position(*tube, node, car.world_corner[point], local, contact.frame, 0.0f);
        if (!(local.y >= deepest_wheel && local.y < 0.0f) || !approaches(car, point, contact.frame)) continue;
        contact.polygon = tube;
        contact.point = contact.edge = point;
        contact.depth = -local.y;
        car_apply_contact(car, contact);
    }
}

// Mostly it lies in the cell of the last tick. Not every cell leads on to the others.
static Quadrant quadrant_at(const Vec3& point, Ptr<CollisionCell> last)
{
    const Quadrant found(point, last);
    return found.cell || !last ? found : Quadrant(point);
}

GAME_ROUTINE(0x800C6404, void, car_polygon_contact)(CarRecord& car)
{
    Quadrant quadrants[4];
    for (s32 w = 0; w < 4; ++w) {
        const Quadrant found = quadrant_at(car.world_corner[w], car.ground_cell[FrontLeft]);
        if (std::ranges::count(quadrants, found) == 0) quadrants[w] = found;
    }

    const Local<Contact> contact;
    *contact = no_contact;
    std::bitset<most_polygons> handled;
    bool near_tube = false;
    for (const auto [cell, quadrant] : quadrants)
        for (const u16 number : PolygonList(cell, quadrant)) {
            const TrackPolygon& polygon = track_polygons[number];
            if (polygon.flags & TrackPolygon::tube) near_tube = true;
            else if (!handled[number] && polygon.surface() != Surface::Absent) track_polygon_contact(car, polygon, *contact);
            handled[number] = true;
        }
    if (contact->polygon) car_apply_contact(car, *contact);

    if (near_tube)
        for (const auto [cell, quadrant] : quadrants)
            for (const u16 number : PolygonList(cell, quadrant))
                if (track_polygons[number].flags & TrackPolygon::tube)
                    touch_tube(car, address_of(track_polygons[number]), *contact);
    std::ranges::copy(car.world_corner, car.last_world_corner);
}

// The highest ground that is not far above the wheel, or null.
static Ptr<TrackPolygon> find_ground(CarRecord& car, s32 wheel, const Vec3& point, Vec3& local, Mat3& frame)
{
    const auto [cell, quadrant] = quadrant_at(point, car.ground_cell[wheel]);
    if (cell) car.ground_cell[wheel] = cell;

    Ptr<TrackPolygon> ground;
    u16 ground_node = 0;
    f32 least_height = probe_reach;
    for (const u16 number : PolygonList(cell, quadrant, car.ground_polygon[wheel])) {
        const TrackPolygon& polygon = track_polygons[number];
        Vec3 place{};
        Mat3 axes{};
        u16 node = 0;
        f32 height = least_height;
        if (!polygon.is_ground() ||
            polygon_probe_test(polygon, point, place, axes, node, height, deepest_wheel, nullptr) == Hit::None)
            continue;
        if (!(height < least_height)) continue;
        least_height = height, local = place, frame = axes, ground_node = node;
        ground = address_of(track_polygons[number]);
        car.ground_polygon[wheel] = number;
    }
    if (!ground) return nullptr;

    if (local.y < 1.0f && ground->pushes()) car.push_zone = ground;
    if (ground->flags & TrackPolygon::tube) {
        track_tube_position(*ground, ground_node, point, local, frame, probe_reach);
        if (local.y < deepest_wheel) return nullptr;
    } else if (ground->flags & TrackPolygon::curved) {
        track_path_position(*ground, ground_node, point, local, frame);
    }
    return ground;
}

GAME_ROUTINE(0x800C6AA0, void, wheel_ground_query)
(CarRecord& car, const Vec3& point, Vec3& local, Surface& surface, Mat3& frame, s32 wheel)
{
    const Ptr<TrackPolygon> ground = find_ground(car, wheel, point, local, frame);
    if (!ground) {
        surface = Surface::Road;
        car.ground_look[wheel] = car.ground_pace[wheel] = car.ground_id[wheel] = 0;
        local = {point.x, point.y + 200.0f, point.z};
        frame = initial_rotation;
        return;
    }
    surface = ground->surface();
    car.ground_look[wheel] = ground->look();
    car.ground_pace[wheel] = ground->pace();
    car.ground_id[wheel] = ground->id();
    if (local.y < 0.25f) touch_surface(car, ground->surface(), true);
}

GAME_ROUTINE(0x800C69C0, s32, nudge_point_toward)(Vec3& point, const Vec3& target)
{
    Mat3 frame{};
    if (!track_segment_cast(target, point, frame, 0.5f, true, s32(Surface::Fence))) return 0;
    Vec3 back = target - point;
    vec3_normalize_in_place(back);
    point += back * 0.25f;
    return 0;
}

}
