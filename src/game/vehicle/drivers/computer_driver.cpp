#include "game/vehicle/drivers/computer_driver.h"

#include "game/core/race_rules.h"
#include "game/library/maths.h"
#include "game/text/text.h"
#include "game/text/text_style.h"
#include "game/track/sections.h"
#include "game/vehicle/drivers/lanes.h"
#include "game/vehicle/slots.h"
#include "game/vehicle/upwards.h"

#include <algorithm>
#include <cmath>

namespace game {

// What each driver remembers. A step is the way of one tick, in the car's axes.
constexpr Global<f32[most_cars]> last_steering{0x80153F28}, last_brake{0x80153F48}, last_throttle{0x80153F68};
constexpr Global<Vec3[most_cars]> last_step{0x80153F88}, last_plain_step{0x80154138};  // with and without swerving

constexpr Global<f32> least_steering_speed{0x80124408};
constexpr Global<f32> slow_point_speed{0x8012440C}, slow_steering{0x80124410};
constexpr Global<f32> traffic_slope{0x80124414}, traffic_range{0x80124418}, blocked_speed{0x8012441C};
constexpr Global<f32> swerving_speed{0x80124420};
constexpr Global<f32> first_step_caution{0x80124424}, straight_caution{0x8012442C}, smooth_caution{0x80124438};
constexpr Global<f32> gentle_steering{0x80124428};
constexpr Global<f32> smooth_new_share{0x80124430}, smooth_old_share{0x80124434};

constexpr Global<f32> point_speed{0x80124454};
constexpr Global<f32> harmless_offset{0x80124458}, far_offset_speed{0x8012445C}, offset_slope{0x80124460};
constexpr Global<f32> shortest_segment{0x80124464};
constexpr Global<u8[]> short_segment_warning{0x80120E50};
constexpr Global<f32> goal_scale{0x80124468}, throttle_gain{0x8012446C};
constexpr Global<f32> steering_gain{0x80124470}, widest_angle{0x80124474}, steering_per_angle{0x80124478};
constexpr Global<f32[]> downhill_speed{0x801161D4}, least_uphill_speed{0x801161E4};  // by the drivers' level

constexpr f32 look_ahead = 80.0f;
constexpr s32 coasting_wheel_state = 40;

namespace {

// What a point of a list asks of a driver.
enum class Behaviour : s8 { Smooth = 1, Straight, HoldsStep, Follows, Gentle };

struct Traffic {
    f32 speed = 1.0f;  // the share of it that what is ahead leaves
    bool player_is_near = false;
};

}

extern Routine<void(s32 car)> computer_driver_steer;

static const TrackListPoint& point_of(const RouteState& route, s32 point) { return track_lanes[route.list].points[point]; }

static Vec3 seen_from(const CarRecord& car, const Vec3& place)
{
    return into_axes(place - car.shown_position, car.shown_orientation);
}

static Traffic watch_traffic(const CarRecord& car)
{
    Traffic traffic;
    for (s32 i = 0; i < active_car_count; ++i) {
        const CarRecord& other = cars[cars[i].index];
        const auto [aside, above, ahead] = seen_from(car, other.shown_position);
        if (&other == &car || !(aside * aside + ahead * ahead <= traffic_range)) continue;
        if (other.driver == Driver::Player && std::abs(aside) < 60.0f && std::abs(ahead) < 200.0f)
            traffic.player_is_near = true;
        if (ahead >= 0.0f && ahead < 100.0f && std::abs(aside) <= 8.0f)
            traffic.speed =
                std::min<f32>(traffic.speed, ahead < 20.0f ? blocked_speed : 1.0f - (100.0f - ahead) * traffic_slope);
    }
    scan_objects_ahead(car, traffic.speed);
    return traffic;
}

// As the game does: the driver asks not whether its own car is taken over, but the last other one.
static bool last_car_is_scripted(const CarRecord& car)
{
    for (s32 i = active_car_count - 1; i >= 0; --i)
        if (cars[i].index != car.index) return cars[cars[i].index].scripted_step >= 0;
    return car.scripted_step >= 0;
}

static f32 swerve(const Vec3& step, f32 speed_left)
{
    const f32 away = step.x >= 0.0f ? -1.0f : 1.0f, urgency = 1.0f - speed_left;
    if (4.0f * std::abs(step.x) < std::abs(step.z)) return step.x + away * 8.0f * urgency;
    return speed_left < swerving_speed ? away * 4.0f * urgency : step.x;
}

static void step_through_traffic(CarRecord& car, RouteState& route)
{
    const Traffic traffic = watch_traffic(car);
    const Vec3 before = last_step[car.index], plain_before = last_plain_step[car.index];
    Vec3 plain = route.aim * (car.tick_length * car.speed / vec3_length(route.aim));
    Vec3 step{swerve(plain, traffic.speed), plain.y, plain.z};
    const auto slow_down = [&](f32 caution) { route.target_speed *= 1.0f - (1.0f - traffic.speed) * caution; };

    const auto behaviour =
        last_car_is_scripted(car) ? Behaviour::Gentle : Behaviour(s8(point_of(route, route.point).behaviour));
    if (before.x == 0.0f && before.z == 0.0f) {
        step.x = 0.0f;
        slow_down(first_step_caution);
    } else {
        switch (behaviour) {
        case Behaviour::Gentle: step.x *= gentle_steering; break;
        case Behaviour::Straight:
            step = plain;
            slow_down(straight_caution);
            break;
        case Behaviour::Smooth:
            step.x = before.x * smooth_old_share + plain.x * smooth_new_share;
            slow_down(smooth_caution);
            break;
        case Behaviour::HoldsStep: step.x = std::exchange(plain, plain_before).x - plain_before.x; break;
        case Behaviour::Follows: step.x = plain.x - plain_before.x; break;
        default: step.x = step.x * 0.5f + before.x * 0.5f;
        }
    }
    car.alone = !traffic.player_is_near;
    route.aim = last_step[car.index] = step;
    last_plain_step[car.index] = plain;
}

// Turns the aim into the car's axes. A car that is slow or heads elsewhere makes straight for it, whatever is in its way.
GAME_ROUTINE(0x800E398C, void, computer_driver_steer, s7)(s32 index)
{
    CarRecord& car = cars[index];
    RouteState& route = players[index].following;
    route.aim = seen_from(car, route.aim);

    const f32 usual_speed = slow_point_speed * f32(point_of(route, route.point).speed);
    if (car.tick_rate == 0.0f || car.speed < least_steering_speed) {
        route.target_speed = 100.0f;
    } else if (car.speed < 0.5f * usual_speed) {
        route.aim.x *= slow_steering;
        route.target_speed = usual_speed * 1.5f;
    } else if (route.aim.z >= std::abs(2.0f * route.aim.x)) {
        return step_through_traffic(car, route);
    }
    last_step[index] = {};
    car.alone = 0;
}

// What is no number becomes the lower end, so that it doesn't stay in a driver's memory.
static f32 held_between(f32 value, f32 low, f32 high) { return value > low ? std::min(value, high) : low; }

static void follow_list(CarRecord& car, RouteState& route)
{
    computer_driver_route(true, car, route);
    if (route.along >= route.segment_length) {
        route.point = track_next_index(route.point, route.list);
        route.change_time = race_clock;
        computer_driver_route(false, car, route);
    } else if (route.along < 0.0f) {
        route.point = track_prev_index(route.point, route.list);
        computer_driver_route(false, car, route);
    }
}

// Slower when it is far beside its line.
static f32 speed_on_list(const RouteState& route)
{
    const f32 here = point_speed * f32(point_of(route, route.point).speed);
    const f32 next = point_speed * f32(point_of(route, track_next_index(route.point, route.list)).speed);
    const f32 speed = (next - here) * held_between(route.along / route.segment_length, 0.0f, 1.0f) + here;

    const f32 offset = std::abs(route.aside);
    const f32 share = offset < harmless_offset ? 1.0f
                      : offset <= 80.0f        ? 1.0f - offset_slope * (offset * offset)
                                               : far_offset_speed;
    return std::max(speed * share, 28.0f);
}

static Vec3 point_ahead(const RouteState& route)
{
    s32 to = track_next_index(route.point, route.list);
    Vec3 start = point_of(route, route.point).place(), end = point_of(route, to).place();
    f32 length = route.segment_length, beyond_end = route.along + look_ahead - length;

    // At most once round, for a list may have no length.
    for (s32 left = track_lanes[route.list].point_count; beyond_end > 0.0f && left > 0; --left) {
        to = track_next_index(to, route.list);
        start = std::exchange(end, point_of(route, to).place());
        length = vec3_length(end - start);
        beyond_end -= length;
    }
    if (length >= shortest_segment) return start + (end - start) * held_between((beyond_end + length) / length, 0.0f, 1.0f);

    set_text_color(5);
    draw_text(80, 160, short_segment_warning);
    return end;
}

static void work_pedals(CarRecord& car, f32 target_speed)
{
    const bool descends = car.world_velocity.y < 0.0f;
    const f32 goal =
        descends ? target_speed * downhill_speed[driver_level] : std::max(target_speed, least_uphill_speed[driver_level]);
    f32 &throttle = last_throttle[car.index], &brake = last_brake[car.index];

    const bool front_wheel_coasts =
        car.wheel[FrontLeft].state == coasting_wheel_state || car.wheel[FrontRight].state == coasting_wheel_state;
    if (driver_level < 2 && front_wheel_coasts) {
        throttle = brake = 0.0f;
    } else {
        const f32 lack = goal * car.speed_pace * goal_scale - vec3_length(car.world_velocity);
        throttle += throttle_gain * (lack < 0.0f ? lack * 0.5f : lack);
        brake = throttle >= -0.75f ? 0.0f : brake - (throttle + 0.75f) * 0.25f;
    }
    car.throttle_pedal = throttle = held_between(throttle, 0.0f, 1.0f);
    car.brake_pedal = brake = held_between(brake, 0.0f, 1.0f);
}

GAME_ROUTINE(0x800E4B58, void, computer_driver_step)(CarRecord& car)
{
    RouteState& route = players[car.index].following;
    follow_list(car, route);
    route.target_speed = speed_on_list(route);
    route.aim = point_ahead(route);
    computer_driver_steer(car.index);
    work_pedals(car, route.target_speed);

    route.aim.x *= steering_gain * car.tick_length;
    const f32 angle_from_right = held_between(fast_atan2f(route.aim.z, route.aim.x), 0.0f, widest_angle);
    car.steering = last_steering[car.index] = 1.0f - steering_per_angle * angle_from_right;

    const bool stays = race_clock - route.change_time > 1.0f && route.point >= 11;
    car.off_route = stays || std::abs(route.along) > 100.0f || std::abs(route.aside) > 100.0f;
}

GAME_ROUTINE(0x800BAD58, void, setup_track_sections)()
{
    build_track_sections();
    for (s32 car = 0; car < most_cars; ++car) last_steering[car] = last_brake[car] = last_throttle[car] = 0;
    restart_lane_reviews();
}

}
