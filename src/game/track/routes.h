// Where a race leads: the main route, its branches, and the four lanes of computer cars.
// After its last point each goes on where the lap begins, for a track may have a lead-in.
#pragma once

#include "game/library/vector.h"

namespace game {

struct RoutePoint {
    Small<s16> x, y, z;

    Vec3 place() const { return {f32(x), f32(y), f32(z)}; }
};

constexpr s32 main_route = -1;  // other routes are branches, by their numbers

struct TrackBranch {
    enum Kind : u8 { Closed, Open, Apart };  // one that is apart joins nothing

    Small<u8> kind;
    Small<s8> start_link_route;
    Small<u16> start_link_point;
    Small<s8> end_link_route;
    GAP(0x05, 0x06)
    Small<u16> end_link_point;
    Small<s8> start_section;
    GAP(0x09, 0x0A)
    Small<u16> point_count;
    Ptr<RoutePoint> points;
};
static_assert(sizeof(TrackBranch) == 16);

struct TrackRouteHeader {
    Small<u16> main_point_count;
    GAP(0x02, 0x04)
    Ptr<RoutePoint> main_points;
    Small<u8> branch_count;
    GAP(0x09, 0x0C)
    Ptr<TrackBranch> branches;
};

struct TrackListPoint {
    Small<s16> x, y, z;
    Small<u8> speed;
    Small<s8> behaviour;

    Vec3 place() const { return {f32(x), f32(y), f32(z)}; }
};

struct TrackPointList {
    Small<u16> point_count;
    GAP(0x02, 0x04)
    Ptr<TrackListPoint> points;
};

constexpr s32 lane_count = 4;

inline constexpr Global<TrackRouteHeader> track_routes{0x801407F0};
inline constexpr Global<Ptr<RoutePoint>> main_route_points{0x801409E8};  // those of the branches follow
inline constexpr Global<TrackPointList[lane_count]> track_lanes{0x8012E5E8};
inline constexpr Global<RoutePoint> track_bounds_min{0x801407D4}, track_bounds_max{0x801407B4};  // of the open routes

// Finds the routes and lanes that follow one another in a file.
void lay_out_routes(Ptr<TrackRouteHeader> header);

extern Routine<void()> compute_track_bounds;
extern Routine<s16(s16 point, s16 lane)> track_next_index, track_prev_index;

// Gives the route of the next point, which it also writes where `next_route` leads.
extern Routine<s32(s32 route, s32 point, Ptr<s32> next_route, s32& next_point)> route_next_point;

// Seen from above. -1 when the way would lead back into the lead-in.
extern Routine<f32(s32 from, s32 to)> main_route_distance;

// Where a branch comes back to the main route.
extern Routine<void(s32 route, s32 point, s32& new_route, s32& new_point, s32 depth)> branch_point_to_main_point;

}
