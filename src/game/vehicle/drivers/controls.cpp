#include "game/vehicle/drivers/controls.h"

#include "game/core/devices/controllers.h"
#include "game/core/extras.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/vehicle/player.h"

#include <algorithm>
#include <cmath>

namespace game {

constexpr Global<f32> least_brake{0x801244AC};

// Steering with a dead zone: what is added left of it, and where it ends on either side.
constexpr Global<f32> dead_zone_left{0x80124498};
constexpr Global<f32> dead_zone_left_shift{0x8012449C};
constexpr Global<f32> dead_zone_right{0x801244A0};
// Smaller changes than these are left out.
constexpr Global<f32> least_change_right{0x801244A4};
constexpr Global<f32> least_change_left{0x801244A8};

extern Routine<void(CarRecord& car, const PlayerInputRecord& player)> map_pedal_inputs, map_steering_input;

static f32 in_steps(f32 value, f32 steps) { return f32(rounded(value * steps)) / steps; }

static f32 pedal(const PlayerInputRecord& player, PedalSource source, f32 stick)
{
    switch (source) {
    case PedalSource::StickY:
    case PedalSource::StickYToo: return stick;
    case PedalSource::AnalogLeft: return f32(controllers[player.port].left_pedal) / 255.0f;
    case PedalSource::AnalogRight: return f32(controllers[player.port].right_pedal) / 255.0f;
    default: return tick_held[player.port] & u32(source) ? 1.0f : 0.0f;
    }
}

GAME_ROUTINE(0x800E6460, void, map_pedal_inputs)(CarRecord& car, const PlayerInputRecord& player)
{
    car.throttle_pedal = car.brake_pedal = 0;
    if (race_finished) return;

    const f32 stick = tick_sticks[player.port].y;
    const bool reverses = tick_held[player.port] & player.reverse;
    const f32 throttle = reverses ? 1.0f : pedal(player, player.throttle, std::max(stick, 0.0f));
    const f32 brake = brakes_fail ? 0.0f : pedal(player, player.brake, -stick < least_brake ? 0.0f : -stick);
    car.throttle_pedal = in_steps(throttle, pedal_steps);
    car.brake_pedal = in_steps(brake, pedal_steps);
}

static f32 bend(f32 stick, Steering steering)
{
    if (steering != Steering::DeadZone) return std::abs(stick) * std::abs(stick) * stick;
    if (stick < dead_zone_left) return stick + dead_zone_left_shift;
    return stick <= dead_zone_right ? 0.0f : stick - dead_zone_right;
}

GAME_ROUTINE(0x800E627C, void, map_steering_input)(CarRecord& car, const PlayerInputRecord& player)
{
    if (race_finished) {
        car.steering = 0;
        return;
    }
    const f32 wanted = in_steps(bend(tick_sticks[player.port].x, player.steering), steering_steps);
    // As the game does: in a mirrored race the change is measured against the other side.
    const f32 change = wanted - car.steering;
    const f32 steering = change > least_change_right || change < least_change_left ? wanted : car.steering;
    const bool mirrored = steering_mirrored ? !track_mirror_flag || steering_mirrored_again : bool(track_mirror_flag);
    car.steering = mirrored ? -steering : steering;
}

static s8 gear_for_speed(const CarRecord& car)
{
    const s32 speed = players[car.index].speed >> 2;
    return speed >= 111 ? 4 : speed >= 81 ? 3 : speed >= 51 ? 2 : 1;
}

static s32 choose_gear(const CarRecord& car, const PlayerInputRecord& player)
{
    const u32 held = tick_held[player.port], pressed = tick_pressed[player.port];
    const s32 gear = car.wanted_gear;
    if (held & player.reverse) return reverse_gear;
    if (pressed & player.gear_down) return std::max(gear - 1, 1);
    if (pressed & player.gear_up) return gear == reverse_gear ? gear_for_speed(car) : std::min(gear + 1, highest_gear);
    return gear < 0 ? gear_for_speed(car) : gear;
}

static void apply_input(const PlayerInputRecord& player)
{
    CarRecord& car = cars[player.car];
    map_pedal_inputs(car, player);
    map_steering_input(car, player);
    if (!car.wrecked && players[car.index].race_state <= RaceState::Races && !race_finished)
        car.wanted_gear = choose_gear(car, player);
    car.air_steering_button = race_mode != RaceMode::Ghost && !race_finished && tick_held[player.port] & player.air_steering;
    car.reset_button = race_mode != RaceMode::Battle && !race_finished && tick_pressed[player.port] & player.reset;
}

GAME_ROUTINE(0x800E681C, void, apply_player_inputs)()
{
    if (open_menu_number != 0 || state_flags & state_demo_race) return;
    for (s32 i = 0; i < player_count; ++i) apply_input(player_inputs[i]);
}

}
