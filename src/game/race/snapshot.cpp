#include "game/race/snapshot.h"

#include "game/core/clock.h"
#include "game/core/race_rules.h"
#include "game/library/rotations.h"
#include "game/vehicle/car_update.h"
#include "game/vehicle/simulation.h"
#include "game/vehicle/slots.h"

#include <algorithm>
#include <cmath>

namespace game {

constexpr f32 least_scraping_speed = 20;
constexpr f32 battle_skid_threshold_scale = 3;
constexpr f32 skid_decay = 0.125f;  // in each frame
constexpr s32 sheltered_bit = 8;    // of a ground's id

extern Routine<void(s16 car)> update_wheel_effects;

static f32 pitch_for(f32 force, const BodyLeanParams& leans)
{
    const Lean &up = leans.speeding_up, &down = leans.braking;
    if (force - up.start > 0) return std::min((force - up.start) * up.angle / up.span, up.angle);
    if (force - down.start < 0) return std::max((force - down.start) * (-down.angle / down.span), down.angle);
    return 0;
}

static f32 roll_for(f32 force, const Lean& lean)
{
    const f32 slope = -lean.angle / lean.span;
    if (force - lean.start > 0) return std::min((force - lean.start) * slope, lean.angle);
    if (force + lean.start < 0) return std::max((force + lean.start) * slope, -lean.angle);
    return 0;
}

static void lean_body(const CarRecord& car, PlayerRecord& player)
{
    const BodyLeanParams& leans = *body_leans[body_lean_of_type[car.type]];
    const Vec3 force = car.wheel_force[0] + car.wheel_force[1] + car.wheel_force[2] + car.wheel_force[3];
    player.body_orientation = player.orientation;
    mat3_rotate_x(pitch_smoothing->step(player.pitch_lean, pitch_for(force.z, leans)), player.body_orientation);
    mat3_rotate_z(roll_smoothing->step(player.roll_lean, roll_for(force.x, leans.turning)), player.body_orientation);
}

static void copy_pose(CarRecord& car, PlayerRecord& player)
{
    player.tick = car.last_tick;
    player.time = car.time;
    player.position = car.shown_position;
    player.rotation = std::exchange(car.rotation, {});
    player.orientation = car.shown_orientation;
    player.velocity = car.shown_velocity;
    player.acceleration = car.shown_acceleration;
    lean_body(car, player);
    for (s32 w = 0; w < 4; ++w) {
        player.mount[w] = car.physics->mount[w];
        player.world_mount[w] = out_of_axes(player.mount[w], player.orientation) + player.position;
    }
}

// The ground on which most wheels stand counts; among equals that of the later wheel.
static void copy_ground(const CarRecord& car, PlayerRecord& player)
{
    std::ptrdiff_t most = 0;
    for (s32 w = 0; w < 4; ++w) {
        const s16 id = player.ground_id[w] = car.ground_id[w];
        const bool is_in_air = car.ground_look[w] == ground_none && id == 0;
        const auto others = is_in_air ? 0 : std::count(car.ground_id + w + 1, car.ground_id + 4, id);
        if (others >= most) most = others, player.sheltered = id >> sheltered_bit & 1;
    }
}

static void switch_bits(u32& state, u32 bits, bool on) { state = on ? state | bits : state & ~bits; }

static void update_state(CarRecord& car, const PlayerRecord& player)
{
    switch_bits(car.state, car_brakes, car.brake != 0);
    for (s32 w = 0; w < 4; ++w)
        switch_bits(car.state, car_scrapes[w], car.speed > least_scraping_speed && car.collision_force[w].x != 0);
    if (car.impact >= 3 || car.impact == 0) switch_bits(car.state, car_bottoms_out, car.impact != 0);
    if (bool(player.settled) != bool(car.settled)) switch_bits(car.state, car_blinks, car.settled);
}

static s32 slip_of(const CarRecord& car, s32 effect)
{
    const auto side = [&](Wheel wheel) { return std::abs(car.wheel[wheel].side_slip); };
    const auto spin = [&](Wheel wheel) { return std::abs(car.wheel[wheel].spin_slip); };
    const f32 slips[] = {std::max(side(FrontRight), side(RearRight)), std::max(side(FrontLeft), side(RearLeft)),
                         std::max(spin(FrontLeft), spin(FrontRight)), spin(RearLeft) + spin(RearRight)};
    return truncate(slips[effect]);
}

static f32 skid_for(s32 slip, const s32 (&steps)[5])
{
    slip = std::min(slip, steps[4]);
    s32 step = 0;
    while (steps[step + 1] < slip) ++step;
    return (f32(slip - steps[step]) / f32(steps[step + 1] - steps[step]) + f32(step)) * 0.25f;
}

static void end_skid(CarRecord& car, s32 effect)
{
    car.skid[effect] = 0;
    car.state &= ~(wheel_marks[effect] | wheel_raises_smoke[effect]);
}

static void update_skid(CarRecord& car, s32 effect)
{
    const WheelEffectThresholds& thresholds = wheel_effect_thresholds[effect];
    const f32 scale = race_mode == RaceMode::Battle ? battle_skid_threshold_scale : car.drivetrain->skid_threshold_scale;
    const s32 slip = slip_of(car, effect);
    const bool slips = scale * f32(thresholds.slip[0]) <= f32(slip);
    f32& skid = car.skid[effect];
    if (slips) skid = skid_for(slip, thresholds.slip);
    else if (skid == 0) return;

    if (thresholds.smoke < skid) car.state |= wheel_raises_smoke[effect];
    if (thresholds.mark < skid) car.state |= wheel_marks[effect];
    if (!slips && (skid -= skid_decay) <= 0) end_skid(car, effect);
}

GAME_ROUTINE(0x800E7FA0, void, update_wheel_effects)(s16 index)
{
    CarRecord& car = cars[index];
    const auto grips = [&](Wheel wheel) {
        return car.ground_look[wheel] != ground_none && car.ground_look[wheel] != ground_dusty;
    };
    for (s32 w = 0; w < 4; ++w) {
        if (car.ground_look[w] == ground_rough) car.state |= wheel_raises_dust[w];
        else car.state &= ~(wheel_raises_dust[w] | wheel_raises_smoke[w]);
    }
    for (s32 effect = 0; effect < 4; ++effect) {
        if (grips(FrontRight) && grips(RearLeft)) update_skid(car, effect);
        else end_skid(car, effect);
    }
}

static void copy_settling(const CarRecord& car, PlayerRecord& player)
{
    player.collides = car.collides;
    player.settled = car.settled;
    if (player.settled == 1) player.unsettled_time = 0;
    if (player.settled == 0 && player.unsettled_time == 0) {
        player.unsettled_time = car.time;
        player.blink_phase = player.blink_count = -1;
    }
}

static void copy_car(s32 index)
{
    CarRecord& car = cars[index];
    PlayerRecord& player = players[index];
    copy_pose(car, player);
    if (is_driven(index)) {
        copy_ground(car, player);
        update_state(car, player);
        update_wheel_effects(index);
        player.own_velocity = car.velocity;
        player.speed = car.shown_speed;
    }
    player.state = car.state;
    car.state &= ~car_touches_track;
    copy_settling(car, player);
    player.takes_part = car.takes_part;
}

GAME_ROUTINE(0x800E847C, void, sync_car_render_states)()
{
    with_simulation_stopped([] {
        const f32 time = race_clock + seconds_per_tick * part_of_tick();
        scheduler->race_step = time - pacing->race_time;
        pacing->race_time = time;
        cars_extrapolate_render_pose(pacing->race_time);
        for (s32 i = 0; i < most_cars; ++i)
            if (cars[i].in_race && players[i].race_state < RaceState::OutOfRace) copy_car(i);
        cars_extrapolate_render_pose(race_clock);  // drivers see the same however often pictures come
    });
}

}
