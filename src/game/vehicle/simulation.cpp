#include "game/vehicle/simulation.h"

#include "game/core/clock.h"
#include "game/core/devices/controllers.h"
#include "game/core/devices/scheduler.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/hooks.h"
#include "game/vehicle/car_sounds.h"
#include "game/vehicle/car_update.h"
#include "game/vehicle/drivers/controls.h"
#include "game/vehicle/drivers/recording.h"
#include "game/vehicle/placement.h"
#include "game/vehicle/slots.h"
#include "game/vehicle/upwards.h"

#include <cmath>

namespace game {

constexpr Global<MessageQueue> retrace_queue{0x8017A498};
constexpr Global<Message[8]> retrace_slots{0x8017A4B8};

// How many drones move in each tick of a round.
constexpr Global<s16[]> drone_schedule{0x80120E74};
constexpr s32 schedule_columns = 3, end_of_round = -1;

// Cars that neither a player nor the computer drives still have a speed.
static void measure_speeds()
{
    for (s32 i = 0; i < most_cars; ++i)
        if (!players[i].input && !cars[i].drone) cars[i].speed = std::sqrt(dot(cars[i].shown_velocity, cars[i].shown_velocity));
}

// A car's step covers all ticks since its last one.
static void catch_up(CarRecord& car)
{
    car.tick_seconds = seconds_per_tick * f32(race_ticks - car.last_tick);
    car.last_tick = race_ticks;
    car.time = race_clock;
}

static bool may_reset(const CarRecord& car, const PlayerRecord& player)
{
    if (!(state_flags & state_race_runs) || race_finished || (race_mode == RaceMode::Battle && !car.wrecked)) return false;
    if (car.scripted_step != -1 || player.finished || player.race_state != RaceState::Races) return false;
    return !wrecks_are_final || (car.speed < 10.0f && player.wreck_state == WreckState::None);
}

static void move_player(s32 number)
{
    const s32 index = player_inputs[number].car;
    CarRecord& car = cars[index];
    update_clutch_input(car);
    if (car.reset_button && may_reset(car, players[index])) {
        if (race_mode == RaceMode::Tricks) reset_trick_state(number);
        car.reset_by_button = 1;
        respawn_car(index, false);
    }
    if (players[index].race_state >= RaceState::OutOfRace) retired_car_step(car);
    else update_car(index);
}

// Such a car counts its own ticks, which are those of its stream.
static StreamStep move_with_stream(s32 number)
{
    f32 seconds = 0.0f;
    const StreamStep step = car_input_stream_step(number, seconds);
    if (step < StreamStep::Once) return step;

    CarRecord& car = cars[player_inputs[number].car];
    car.last_tick += 1;
    car.tick_seconds = seconds;
    car.time = seconds * f32(car.last_tick);
    move_player(number);
    return step;
}

static void move_players()
{
    for (s32 number = 0; number < player_car_count; ++number) {
        if (race_mode != RaceMode::Ghost) {
            catch_up(cars[player_inputs[number].car]);
            move_player(number);
        } else if (move_with_stream(number) > StreamStep::Once) {
            move_with_stream(number);
        }
    }
}

static void move_drones()
{
    const auto scheduled = [] { return s32(drone_schedule[drone_row * schedule_columns + drone_column]); };
    drone_column += 1;
    if (scheduled() == end_of_round) {
        drone_column = 0;
        drone_row = next_drone_row;
    }
    for (s32 turns = scheduled(); turns > 0 && drone_count > 0; --turns) {
        CarRecord& car = cars[drone_list[next_drone]];
        catch_up(car);
        update_car(car.index);
        next_drone = next_drone + 1 < drone_count ? next_drone + 1 : 0;
    }
    if (next_drone == 0) refresh_active_cars();
}

GAME_ROUTINE(0x800E6AF8, void, sim_tick)()
{
    if (!(state_flags & (state_demo_race | state_countdown | state_race_runs)) || !simulation_gate) return;
    race_ticks += 1;
    race_clock = seconds_per_tick * f32(race_ticks);

    measure_speeds();
    apply_player_inputs();
    move_players();
    move_drones();
    update_player_views();
}

GAME_ROUTINE(0x800E7808, void, sim_thread)(u32)
{
    create_queue(retrace_queue, retrace_slots, 8);
    init_controllers();
    simulation_gate = 0;
    reset_race_clock(0);
    const Local<SchedulerClient> client;
    scheduler_add_client(scheduler, *client, retrace_queue);
    for (;;) {
        // Each makes a tick, however late, or the cars would fall behind the game's clock. Only what a long stall brings beyond
        // the queue's room is lost.
        receive(retrace_queue);
        if (!read_controllers() || !simulation_gate) continue;
        dravik::pause_rewind_hook(true);
        sim_tick();
        dravik::pause_rewind_hook(false);
    }
}

GAME_ROUTINE(0x800E762C, void, reset_race_clock)(s32 ticks)
{
    race_ticks = -ticks;
    race_clock = seconds_per_tick * f32(-ticks);
    for (CarRecord& car : cars) {
        // A ghost's recording has ticks of its own length.
        const bool keeps_ticks =
            race_mode == RaceMode::Ghost && address_of(car) != address_of(cars[0]) && car.tick_seconds != 0.0f;
        if (!keeps_ticks) car.tick_seconds = seconds_per_tick;
        car.last_tick = keeps_ticks ? rounded(race_clock / car.tick_seconds) : -ticks;
        car.time = race_clock;
    }
}

}
