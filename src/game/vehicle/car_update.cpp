#include "game/vehicle/car_update.h"

#include "game/core/devices/rumble.h"
#include "game/core/game_state.h"
#include "game/core/profiles.h"
#include "game/core/race_rules.h"
#include "game/vehicle/car_sounds.h"
#include "game/vehicle/drivers/computer_driver.h"
#include "game/vehicle/drivers/recording.h"
#include "game/vehicle/physics/physics.h"
#include "game/vehicle/placement.h"
#include "game/vehicle/simulation.h"
#include "game/vehicle/slots.h"
#include "game/vehicle/upwards.h"

#include <algorithm>
#include <cmath>

namespace game {

constexpr Global<f32> time_per_ground_pace{0x8012447C};
constexpr Global<f32> quick_settling_time{0x80124480};
constexpr Global<f32> clutch_throttle{0x80124484}, clutch_brake{0x80124488}, clutch_per_turn{0x8012448C};

constexpr Global<s32[36]> rumble_thresholds{0x801163F8};
constexpr s32 rumble_off = 0, rumble_gentle = 1;

bool is_heard(const CarRecord& car) { return race_mode != RaceMode::Ghost || car.index == 0; }

// It opens before the engine would stall.
GAME_ROUTINE(0x800E5C9C, void, update_clutch_input)(CarRecord& car)
{
    const s32 turns = std::abs(car.shown_engine_speed);
    if (turns < 1000 && car.throttle_pedal < clutch_throttle) car.clutch_pedal = 1.0f;
    else if (!(car.brake_pedal > clutch_brake) || turns >= 5000) car.clutch_pedal = 0.0f;
    else car.clutch_pedal = turns < 4000 ? 1.0f : clutch_per_turn * f32(5000 - turns);
}

static void set_rumble(const PlayerInputRecord& input, s32 level)
{
    if (input.port < port_count) pak_ports[input.port].wanted_level = level;
}

static s32 felt_force(const CarRecord& car, PlayerRecord& player)
{
    constexpr s32 hardest_hit = 100000;
    const s32 force = truncate(std::abs(car.force.y) + std::abs(car.force.x) + std::abs(car.force.z));
    if (race_mode != RaceMode::Battle) return force;
    if (player.wreck_state == WreckState::Waits) return force / 2 + hardest_hit;

    const s32 damage = player.damage;
    player.damage = 0;
    return force / 2 + damage * hardest_hit / full_health;
}

static void rumble(const CarRecord& car, PlayerRecord& player)
{
    if (is_ghost(car.index)) return;
    const s32 force = felt_force(car, player);
    s32 level = 0;
    while (level < s32(rumble_thresholds.size()) && rumble_thresholds[level] <= force) ++level;

    const PlayerInputRecord& input = *player.input;
    if (input.port >= port_count) return;
    const Ptr<Profile> profile = *(input.save_profile ? input.save_profile : guest_of(input));
    const s32 setting = profile ? s32(profile->rumble) : rumble_gentle;
    set_rumble(input, setting == rumble_off ? 0 : setting == rumble_gentle ? std::max(level - 4, 0) : level);
}

static void leave_race(CarRecord& car, PlayerRecord& player)
{
    player.race_state = RaceState::OutOfRace;
    player.wreck_state = WreckState::None;
    car.wrecked = car.moves = 0;
    car.speed = 0.0f;

    if (player.input) {
        if (next_drone_row >= split_screen_rows) next_drone_row -= split_screen_rows;
        set_rumble(*player.input, 0);
        return;
    }
    // The drone behind it in the list moves up, and is the next to have its turn.
    for (s32 i = next_drone; i < drone_count - 1; ++i) drone_list[i] = drone_list[i + 1];
    drone_count -= 1;
    next_drone -= 1;
    next_drone_row -= 1;
}

static void come_back(s32 index)
{
    const RaceState state = players[index].race_state;
    if (state <= RaceState::Races) {
        reset_car_feedback_state(index);
        car_track_step(Placement::Respawn, index);
    } else if (state >= RaceState::OutOfRace) {
        cars[index].wrecked = 0;
    }
}

static void move(s32 index)
{
    CarRecord& car = cars[index];
    PlayerRecord& player = players[index];
    const bool is_felt = player.input && state_flags & state_race_runs;

    if (car.scripted_step >= 0) {
        car_scripted_motion_step(car);
        if (is_felt) set_rumble(*player.input, 0);
    } else {
        // The forces of a contact are divided by the step's length.
        if (!car.moves || !(car.tick_seconds > 0.0f)) return;
        if (!player.input) computer_driver_step(car);
        car_physics_step(car);
        if (is_felt) rumble(car, player);
    }
    car_store_tick_outputs(index, car.time);
}

static void settle(CarRecord& car, PlayerRecord& player)
{
    if (car.scripted_step >= 0) player.unsettled_time = car.time;
    const f32 waited = car.time - player.unsettled_time;
    const bool settles_quickly = race_mode == RaceMode::Obstacles || race_mode == RaceMode::Battle;
    if (!race_finished && waited < 5.0f && (!settles_quickly || waited <= quick_settling_time)) return;

    const Control control = car_slots[car.index].control;
    if (control != Control::Player && control != Control::Computer) return;
    car.collides = car.settled = 1;
    player.unsettled_time = 0.0f;
}

GAME_ROUTINE(0x800E56F8, void, update_car, s4)(s32 index)
{
    CarRecord& car = cars[index];
    PlayerRecord& player = players[index];
    if (player.race_state == RaceState::Retires && (car.speed < 5.0f || !car.rolls_out)) return leave_race(car, player);

    car_wreck_timer_step(index);
    car_scripted_motion_start(car);
    if (player.wreck_state == WreckState::Respawns) come_back(index);

    car.tick_scale = car.time_pace * car.time_scale * (time_per_ground_pace * f32(car.ground_pace[FrontLeft]) + 1.0f);
    car.tick_seconds *= car.tick_scale;
    move(index);
    if (is_heard(car)) update_car_sounds(car);

    if (car.wrecked) car.state |= car_is_wreck | car_burns;
    else if (!(car.state & car_is_wreck)) car.state &= ~car_burns;
    if (!car.settled) settle(car, player);
}

}
