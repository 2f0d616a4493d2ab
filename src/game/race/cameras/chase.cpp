#include "game/race/cameras/chase.h"

#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/race/cameras/follow.h"

#include <algorithm>
#include <cmath>

namespace game {

// By view.
constexpr Global<u8[4]> view_chase_reset{0x80152574};    // it doesn't go on from its last frame
constexpr Global<s8[4]> view_ground_count{0x801525F8};   // of the wheels that are near the ground
constexpr Global<f32[4]> view_ground_level{0x80152680};  // how hard these are pressed on it
constexpr Global<f32[4]> view_air_blend{0x801551D8};     // 0 behind the car's way, 1 behind the car
constexpr Global<f32[4]> view_up_blend{0x80155210};      // 0 upright in the world, 1 as the car stands
constexpr Global<Vec3[4]> view_prev_back{0x80155178}, view_prev_up{0x801551A8};

constexpr Global<f32> stretch_per_speed{0x801244EC};
constexpr Global<f32> lag_lost_with_speed{0x801244F0}, lag_at_rest{0x801244F4}, lag_at_full_speed{0x801244F8};
constexpr Global<f32> roll_seconds_per_level{0x801244FC}, least_roll_seconds{0x80124500};
constexpr Global<Vec3> world_up{0x801141BC};

// Shorter vectors have no direction.
constexpr Global<f32> least_back{0x80124504}, least_lagging_back{0x80124508};
constexpr Global<f32> least_up{0x8012450C}, least_lagging_up{0x80124510}, least_right{0x80124514};

constexpr Global<f32> longest_level_offset{0x801244C8};
constexpr Global<f32> smoothing_lost_per_speed{0x801244CC};
constexpr Global<f32> high_chase_step{0x801244E8};

constexpr f32 crawling = 1, slow = 30, fast = 100, full_speed = 140;
constexpr f32 near_ground = 4;
constexpr s32 standing_wheels = 3;
constexpr f32 pressed = 0.5f, pressed_hard = 1.5f;
constexpr f32 height_over_car = 4;

GAME_ROUTINE(0x800E9234, void, set_chase_camera)(PlayerRecord& player)
{
    set_camera_mode(player, CameraMode::Chase);
    view_chase_height[player.view] = is_demo_race() ? 5 : 3;
    view_chase_distance[player.view] = is_demo_race() ? 20 : 16;
    view_chase_reset[player.view] = 1;
}

void measure_ground(const CarRecord& car, s32 view)
{
    s32 count = 0;
    f32 sum = 0;
    for (s32 w = 0; w < 4; ++w)
        if (car.clearance[w] < near_ground) count += 1, sum += car.compression[w];
    view_ground_count[view] = count;
    view_ground_level[view] = count < standing_wheels ? 0 : sum / f32(count);
}

static Vec3 between(const Vec3& from, const Vec3& to, f32 part) { return from + (to - from) * part; }

static Vec3 direction_of(const Vec3& vector, f32 least_length, const Vec3& fallback)
{
    const f32 length = vec3_length(vector);
    return length >= least_length ? vector * (1 / length) : fallback;
}

// Lies between a direction in the world and one of the car, and lags behind both.
static Vec3 blend(const Vec3& worlds, const Vec3& cars, f32 part, f32 least, Vec3& last, f32 lag, f32 least_lagging)
{
    const Vec3 wanted = part == 0 ? worlds : part == 1 ? cars : direction_of(between(worlds, cars, part), least, cars);
    return last = lag > 0 ? direction_of(wanted * (1 - lag) + last * lag, least_lagging, cars) : wanted;
}

static f32 lag_for(s32 view, f32 speed)
{
    const bool starts_afresh = view_chase_reset[view];
    view_chase_reset[view] = 0;
    if (starts_afresh || race_mode == RaceMode::Battle) return 0;
    const f32 lag = speed >= full_speed ? f32(lag_at_full_speed) : lag_at_rest - lag_lost_with_speed * (speed / full_speed);
    return std::pow(std::max(lag, 0.0f), console_frames());
}

static f32 move_blend(f32& blend, f32 step) { return blend = std::clamp(blend + step, 0.0f, 1.0f); }

static Vec3 way_back(const PlayerRecord& player, f32 speed, f32 lag)
{
    const s32 view = player.view;
    const bool stands = view_ground_count[view] >= standing_wheels;
    const f32 rate = stands && view_ground_level[view] > pressed ? 1 : speed < slow ? 10 : -1;
    const f32 part = move_blend(view_air_blend[view], rate * clock_frame_seconds);

    const Vec3 behind_car = player.orientation.forward * -1;
    const bool reverses = stands && player.own_velocity.z < 0;
    const Vec3 behind_way = speed < crawling ? behind_car : player.velocity * ((reverses ? 1 : -1) / speed);
    return blend(behind_way, behind_car, part, least_back, view_prev_back[view], lag, least_lagging_back);
}

// The harder the car is pressed on the ground, as in a loop, the sooner the camera rolls with it.
static Vec3 way_up(const PlayerRecord& player, f32 lag)
{
    const s32 view = player.view;
    const f32 level = view_ground_level[view], seconds = clock_frame_seconds;
    const f32 step = view_ground_count[view] < standing_wheels ? -seconds
                     : level > pressed_hard                    ? 10 * seconds
                     : level > pressed ? seconds / (least_roll_seconds + roll_seconds_per_level * (pressed_hard - level))
                                       : seconds;
    const f32 part = move_blend(view_up_blend[view], step);
    return blend(world_up, player.orientation.up, part, least_up, view_prev_up[view], lag, least_lagging_up);
}

GAME_ROUTINE(0x800EA3F4, void, camera_chase)(PlayerRecord& player, const Vec3& target)
{
    place_car_model_node(player, target, player.body_orientation);
    const bool is_near = player.camera_mode == CameraMode::ChaseNear;
    const f32 distance = view_chase_distance[player.view] - (is_near ? 6 : 0);
    const f32 height = view_chase_height[player.view] - (is_near ? 2 : 0);
    const f32 speed = vec3_length(player.velocity);
    const f32 stretch = 1 + (speed <= fast ? speed * stretch_per_speed : 0.25f);

    const f32 lag = lag_for(player.view, speed);
    const Vec3 back = way_back(player, speed, lag), up = way_up(player, lag);
    Vec3 away{};
    vec3_normalize(back * (distance * stretch) + up * height, away);

    NodeTransform& camera = desired_camera(player);
    camera.position = target + (away * (std::sqrt(distance * distance + height * height) * stretch) + up * height_over_car);
    Mat3& axes = camera.rotation;
    axes.forward = away * -1;
    axes.right = direction_of(cross(up, axes.forward), least_right, side_of_vertical);
    axes.up = cross(axes.forward, axes.right);
}

// Where the car is going, in the world. One that reverses is taken as if it went forwards.
static Vec3 travel_of(const PlayerRecord& player, bool from_ahead)
{
    Vec3 own{player.own_velocity.z, player.own_velocity.y, 0};
    if (player.camera_mode != CameraMode::Reset) {
        const Vec3& travel = player.velocity;
        own = into_axes({travel.x, from_ahead ? -travel.y : travel.y, travel.z}, player.orientation);
        own.z = std::abs(own.z);
    }
    return out_of_axes(own, player.orientation);
}

static Vec3 offset_behind_way(const PlayerRecord& player, f32 speed, f32 distance, f32 height)
{
    const Vec3 way = travel_of(player, distance < 0) * (distance / speed);
    const f32 level = std::sqrt(way.x * way.x + way.z * way.z);
    const f32 scale = level > longest_level_offset ? (level + way.y * height / distance) / level : 1;
    return {-way.x * scale, std::abs(level * height / distance - way.y), -way.z * scale};
}

GAME_ROUTINE(0x800E92C8, void, chase_camera_offset, s0, s4, f22, f24)
(PlayerRecord& player, Vec3& offset, f32 distance, f32 height)
{
    f32& smoothing = view_smoothing_base[player.view];
    if (player.camera_mode == CameraMode::WorldFollow) {
        smoothing = 0;
        offset = {0, std::abs(height), -distance};
        return;
    }

    const f32 speed = std::sqrt(player.velocity.x * player.velocity.x + player.velocity.z * player.velocity.z);
    if (player.camera_mode == CameraMode::Reset) smoothing = 1 - speed / fast;
    else smoothing = speed >= fast ? 0 : 1 - speed * smoothing_lost_per_speed;

    offset = out_of_axes({0, height, -distance}, player.orientation);
    offset.y = std::abs(offset.y);
    if (speed <= crawling) return;
    const Vec3 behind_way = offset_behind_way(player, speed, distance, height);
    offset = speed < fast ? between(offset, behind_way, (speed - crawling) / (fast - crawling)) : behind_way;
}

GAME_ROUTINE(0x800EA108, void, camera_high_chase)(PlayerRecord& player, Vec3& target, Mat3& rotation)
{
    const Local<NodeTransform> place;
    *place = {rotation, target};
    if (player.node >= 0) node_set_transform(Node{s16(player.node)}, address_of(place->position), address_of(place->rotation));

    view_smoothing[player.view] = high_chase_step;
    const f32 kept = std::pow(1 - high_chase_step, console_frames());
    Vec3 offset{};
    chase_camera_offset(player, offset, 30, 16);
    NodeTransform& camera = desired_camera(player);
    camera.position = between(target + offset, camera.position, kept);
    mat3_from_direction(target - camera.position, camera.rotation);
}

GAME_ROUTINE(0x800EA2DC, void, camera_close_chase)
(PlayerRecord& player, const Vec3& position, const Mat3& rotation, const Vec3& target)
{
    place_car_model_node(player, position, rotation);
    const f32 distance = view_chase_distance[player.view];
    Vec3 offset{};
    chase_camera_offset(player, offset, player.camera_mode == CameraMode::Front ? -distance : distance,
                        view_chase_height[player.view]);
    camera_follow(player, target, nullptr, offset);
}

}
