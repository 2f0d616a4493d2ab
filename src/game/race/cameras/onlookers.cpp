/*
 * Works out where a watching camera stands and passes it to camera_jump as an offset from the car,
 * so these cameras move without smoothing. The fixed and the travelling camera have a first step
 * that only stores their start by view, and later steps that read it. The circling camera has no
 * such step: its angle follows from the race time and from a state kept by car.
 */
#include "game/race/cameras/onlookers.h"

#include "game/core/devices/scheduler.h"
#include "game/core/race_rules.h"
#include "game/library/maths.h"
#include "game/race/cameras/follow.h"
#include "game/track/routes.h"
#include "game/vehicle/physics/contact.h"

#include <cmath>

namespace game {

constexpr Global<Vec3[4]> view_anchor{0x8012E638};
constexpr Global<u8[4]> view_anchor_pull{0x8012E670};
constexpr Global<f32> anchor_pull{0x801244D4};
constexpr f32 anchor_reach = 200;

constexpr Global<s16[4]> view_travel_list{0x80138878}, view_travel_point{0x801391E8}, view_travel_first_point{0x80138668};
constexpr Global<f32[4]> view_travel_time{0x801392B8};
constexpr Global<f32[4]> view_travel_covered{0x80139308};  // up to its point
constexpr Global<f32> travel_speed_share{0x801244C4};      // of the car's
constexpr f32 least_travel_speed = 100;

constexpr Global<f32[most_cars]> car_orbit_time{0x80110668};
constexpr f32 orbit_seconds = 10, orbit_radius = 15;
constexpr u32 orbit_steps = 6000, orbit_steps_per_second = 1000;

constexpr f32 onlooker_height = 10;

// The beginning only stores the anchor and how it is used. The camera itself moves with the next
// step that goes on.
GAME_ROUTINE(0x800E9C70, void, camera_fixed_anchor)(CameraStep step, PlayerRecord& player, const Vec3& target, Mat3& rotation)
{
    if (step == CameraStep::Begin || step == CameraStep::BeginPulled) {
        view_anchor_pull[player.view] = step == CameraStep::BeginPulled;
        view_anchor[player.view] = target;
        return;
    }
    Vec3 offset = view_anchor[player.view] - target;
    const f32 length = vec3_length(offset);
    // Shortens the offset but keeps its direction. Were the pull 0.5, an anchor 250 away would
    // give a camera 0.5 * 200 + 20 = 120 away. A length of 0 has no direction and would be divided
    // by.
    if (view_anchor_pull[player.view] && length != 0) offset *= (anchor_pull * (length - 50) + 20) / length;
    camera_jump(player, target, rotation, offset);
}

// Returns the first anchor within reach in the order of the list, which need not be the nearest.
// Height does not count towards the distance. An entry with a special height ends the list, and a
// track without a list gives null.
static Ptr<CameraAnchor> anchor_near(const Vec3& place)
{
    Ptr<CameraAnchor> anchor = selected_track < track_camera_anchors.size() ? track_camera_anchors[selected_track] : nullptr;
    for (; anchor && anchor->position.y != height_after_last_anchor; ++anchor) {
        const Vec3 offset = anchor->position - place;
        if (std::sqrt(offset.x * offset.x + offset.z * offset.z) <= anchor_reach) return anchor;
    }
    return nullptr;
}

GAME_ROUTINE(0x800EB690, void, camera_pick_anchor)(PlayerRecord& player)
{
    s16 point = player.following.point;
    // A faster car gets a place further ahead: at a speed of 640 it is 10 + 5 = 15 points on.
    for (s32 steps = (player.speed >> 6) + 5; steps > 0; --steps) point = track_next_index(point, 0);

    // The steps are counted on the first lane, and the car's own may be shorter.
    const TrackPointList& lane = track_lanes[player.following.list];
    const Vec3 ahead = lane.points[std::min(s32(point), lane.point_count - 1)].place();

    Mat3 unused{};
    if (const Ptr<CameraAnchor> anchor = anchor_near(ahead))
        return camera_fixed_anchor(anchor->is_pulled ? CameraStep::BeginPulled : CameraStep::Begin, player, anchor->position,
                                   unused);
    // Without an anchor the camera stands above the lane, by 10 and a random amount more.
    Vec3 place{ahead.x, ahead.y + onlooker_height + random_float(onlooker_height), ahead.z};
    nudge_point_toward(place, ahead);
    camera_fixed_anchor(CameraStep::Begin, player, place, unused);
}

// Walks along the lane from the last point reached, so a frame does not start again from the first
// one. Were 300 covered up to the point and 350 wanted, a stretch of 40 would be passed and the
// camera would stand 10 into the next. The covered distance and the point must change together.
static Vec3 travel_on(s32 view, f32 distance)
{
    const s32 list = view_travel_list[view];
    const TrackPointList& lane = track_lanes[list];
    f32 left = distance - view_travel_covered[view];
    for (s32 steps = 0;; ++steps) {
        const s32 next = track_next_index(view_travel_point[view], list);
        const Vec3 here = lane.points[view_travel_point[view]].place(), way = lane.points[next].place() - here;
        const f32 length = vec3_length(way);
        // Ends the walk after one round of the lane, which also stops it where all points lie in
        // one place.
        if (steps == lane.point_count) return here;  // the next frame goes on
        if (left < length) return length > 0 ? here + way * (left / length) : here;
        view_travel_covered[view] += length;
        view_travel_point[view] = next;
        left -= length;
    }
}

GAME_ROUTINE(0x800E8F10, void, camera_track_travel)(CameraStep step, PlayerRecord& player, const Vec3& target, Mat3& rotation)
{
    const s32 view = player.view;
    f32& start_time = view_travel_time[view];
    if (step == CameraStep::Begin) {
        // Here the target carries the number of a point in its x and is not a place.
        view_travel_point[view] = view_travel_first_point[view] = truncate(target.x);
        view_travel_list[view] = player.following.list;
        start_time = pacing->race_time;
        view_travel_covered[view] = 0;
        return;
    }
    // The race time has started again, and the time travelled must not be negative.
    if (pacing->race_time < start_time) start_time = 0;
    const f32 speed = least_travel_speed + travel_speed_share * f32(player.speed >> 2);
    Vec3 place = travel_on(view, (pacing->race_time - start_time) * speed);
    place.y += onlooker_height;
    camera_jump(player, target, rotation, place - target);
}

GAME_ROUTINE(0x800E9E2C, void, camera_orbit)(PlayerRecord& player, const Vec3& target, Mat3& rotation)
{
    f32& since = car_orbit_time[player.car];
    // A circling car goes over to holding once its 10 seconds are up. The time of the change is
    // stored and used for the angle from then on, so the camera stops.
    if (car_orbit_state[player.car] == Orbit::Circles && since + orbit_seconds < pacing->race_time) {
        since = pacing->race_time;
        car_orbit_state[player.car] = Orbit::Holds;
    }
    const bool holds = car_orbit_state[player.car] == Orbit::Holds;
    const OrbitPace& pace = holds ? holding_pace : circling_pace;
    // Only the time within a round of 6 seconds counts: 7.25 seconds give 7250 steps, of which
    // 1250 are left.
    const u32 steps = u32(truncate((holds ? since : f32(pacing->race_time)) * orbit_steps_per_second)) % orbit_steps;
    const f32 angle = pace.angle_per_second * (pace.seconds_per_step * f32(steps));
    camera_jump(player, target, rotation, {game_cosf(angle) * orbit_radius, onlooker_height, game_sinf(angle) * orbit_radius});
}

}
