#include "game/vehicle/physics/drivetrain.h"

namespace game {

constexpr Global<f32> idle_speed{0x801243D8};
constexpr Global<f32> clutch_bite{0x801243DC};  // the pedal's position at which it begins to grip
constexpr Global<f32> wreck_table_speed{0x801243E0}, reverse_table_speed{0x801243E4}, forward_table_speed{0x801243E8};
constexpr Global<f32> automatic_efficiency{0x801243EC};

extern Routine<void(CarRecord& car)> car_auto_gearbox, car_shift_up, car_shift_down, car_engine_torque, car_update_gear_ratio,
    car_engine_clutch_step;
extern Routine<void(CarRecord& car, f32 upshift_speed)> car_pick_start_gear;
extern Routine<s16(s32 from, s32 to, s32 part, s32 whole)> int_lerp16;

static f32 ratio_of_gear(const CarRecord& car) { return gear_ratio_table[car.transmission][car.gear - reverse_gear]; }

GAME_ROUTINE(0x800E313C, void, car_pick_start_gear)(CarRecord& car, f32 upshift_speed)
{
    const f32 final_ratio = car.physics->engine_per_wheel_speed * car.drivetrain->final_drive;
    car.gear = 1;
    while (car.gear < highest_gear && !(car.axle_speed * (final_ratio * ratio_of_gear(car)) < upshift_speed)) car.gear += 1;
}

static void shift(CarRecord& car, s32 gears)
{
    if (!(car.time > car.next_shift_time)) return;
    car.gear += gears;
    car.next_shift_time = car.time + 1.0f;
}

GAME_ROUTINE(0x800E30F4, void, car_shift_up)(CarRecord& car)
{
    if (car.gear < highest_gear) shift(car, 1);
}

GAME_ROUTINE(0x800E30AC, void, car_shift_down)(CarRecord& car)
{
    if (car.gear > 1) shift(car, -1);
}

GAME_ROUTINE(0x800E31D4, void, car_auto_gearbox)(CarRecord& car)
{
    if (car.requested_gear == neutral_gear || car.requested_gear == reverse_gear) {
        car.gear = car.requested_gear;
        return;
    }
    const f32 eagerness = (car.throttle + 3.0f) * 0.25f;
    const f32 upshift_speed = car.physics->upshift_speed * car.drivetrain->shift_scale * eagerness;
    const f32 downshift_speed = car.physics->downshift_speed * car.drivetrain->shift_scale * eagerness;
    if (car.gear == neutral_gear || car.gear == reverse_gear) car_pick_start_gear(car, upshift_speed);
    if (car.engine_speed > upshift_speed) car_shift_up(car);
    if (car.engine_speed < downshift_speed) car_shift_down(car);
}

GAME_ROUTINE(0x800E2CC0, s16, int_lerp16)(s32 from, s32 to, s32 part, s32 whole)
{
    return s16(whole == 0 ? from : from + s64((to - from) * part) / whole);
}

namespace {

// A place in the torque table: so many steps beyond an entry.
struct TablePlace {
    s32 entry, rest;

    TablePlace(s32 value, s32 step, s32 entries) : entry(value / step), rest(value % step)
    {
        if (entry < 0) entry = rest = 0;
        if (entry > entries - 2) entry = entries - 2, rest = step - 1;
    }
};

}

GAME_ROUTINE(0x800E2D18, s16, engine_torque_lookup)(const CarRecord& car, s16 speed, s16 throttle, const TorqueTable& table)
{
    const TablePlace column(speed, table.speed_step, table.columns), row(throttle, table.throttle_step, table.rows);
    const auto in_row = [&](s32 number) {
        const auto* torque = table.torque[number] + column.entry;
        return int_lerp16(torque[0], torque[1], column.rest, table.speed_step - 1);
    };
    const s16 torque = int_lerp16(in_row(row.entry), in_row(row.entry + 1), row.rest, table.throttle_step);
    return s16(truncate(torque_scale_table[car.engine][car.tuning] * car.drivetrain->torque_scale * torque));
}

GAME_ROUTINE(0x800E2F00, void, car_engine_torque)(CarRecord& car)
{
    const f32 to_table = car.wrecked ? wreck_table_speed : car.gear < 0 ? reverse_table_speed : forward_table_speed;
    const s32 throttle = car.wrecked ? 0 : truncate(car.throttle * 128.0f);
    car.engine_torque = engine_torque_lookup(car, truncate(car.engine_speed * to_table), throttle, *car.torque_table);
    if (is_loose(car.surface[RearLeft]) && is_loose(car.surface[RearRight])) car.engine_torque *= 1.5f;
    if (car.automatic && car.gear != highest_gear) car.engine_torque *= automatic_efficiency;
}

GAME_ROUTINE(0x800E2C70, void, car_update_gear_ratio)(CarRecord& car)
{
    car.gear_ratio = car.drivetrain->final_drive * ratio_of_gear(car);
    car.engine_per_axle_speed = car.gear_ratio * car.physics->engine_per_wheel_speed;
}

static void run_free(CarRecord& car)
{
    car.clutch_torque = car.drive_torque = 0.0f;
    car.driveline_speed = car.engine_speed;
    car.inverse_driveline_inertia = car.inverse_axle_inertia;
    car.engine_speed += car.physics->inverse_engine_inertia * car.engine_torque * car.tick_length;
}

// The clutch slips with all the torque that it has, until engine and wheels turn as one.
static void drive(CarRecord& car, f32 most_torque)
{
    const f32 inverse_inertia = car.physics->inverse_engine_inertia, ratio = car.engine_per_axle_speed;
    car.driveline_speed = ratio * car.axle_speed;
    const bool ahead = car.engine_speed > car.driveline_speed;
    car.clutch_torque = ahead ? most_torque : -most_torque;
    car.engine_speed += car.tick_length * inverse_inertia * (car.engine_torque - car.clutch_torque);
    if ((car.engine_speed > car.driveline_speed) != ahead) {
        car.engine_speed = car.driveline_speed;
        car.clutch_torque = car.engine_torque;
    }
    car.inverse_driveline_inertia = 1.0f / (ratio * ratio / inverse_inertia + 1.0f / car.inverse_axle_inertia);
    car.drive_torque = ratio * car.clutch_torque;
}

GAME_ROUTINE(0x800E2AC4, void, car_engine_clutch_step)(CarRecord& car)
{
    if (car.engine_speed < idle_speed) car.engine_speed = idle_speed;
    const f32 capacity = car.clutch > clutch_bite ? 0.0f : (clutch_bite - car.clutch) * 1.25f * car.physics->clutch_torque;
    if (car.gear == neutral_gear || capacity == 0.0f) run_free(car);
    else drive(car, capacity * car.drivetrain->clutch_scale);
}

// As the game does: a wheel without load loses the torque of its brake too.
static void share_drive(CarRecord& car)
{
    f32 &left = car.wheel_torque[RearLeft], &right = car.wheel_torque[RearRight];
    const f32 left_load = car.wheel_force[RearLeft].y, right_load = car.wheel_force[RearRight].y;
    const f32 load = right_load + left_load, torque = car.drive_torque;

    if (!car.drive_follows_load || load < 500.0f) left += torque * 0.5f, right += torque * 0.5f;
    else if (left_load <= 0.0f) left = 0.0f, right += torque;
    else if (right_load <= 0.0f) left += torque, right = 0.0f;
    else left += torque * left_load / load, right += torque * right_load / load;
}

GAME_ROUTINE(0x800E32CC, void, car_drivetrain_step)(CarRecord& car)
{
    if (car.automatic) car_auto_gearbox(car);
    car_engine_torque(car);
    car_update_gear_ratio(car);
    car.axle_speed = (car.wheel[RearLeft].spin + car.wheel[RearRight].spin) * 0.5f;
    car_engine_clutch_step(car);
    share_drive(car);
    car.wheel[RearLeft].inverse_inertia = car.wheel[RearRight].inverse_inertia = 2.0f * car.inverse_driveline_inertia;
}

}
