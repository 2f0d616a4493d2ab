#include "game/vehicle/simulation.h"

#include "game/core/clock.h"
#include "game/core/controllers.h"
#include "game/core/race_rules.h"
#include "game/core/scheduler.h"
#include "game/hooks.h"
#include "game/vehicle/car.h"
#include "game/vehicle/controls.h"

namespace game {

constexpr Global<MessageQueue> retrace_queue{0x8017A498};
constexpr Global<Message[8]> retrace_slots{0x8017A4B8};

GAME_ROUTINE(0x800E7808, void, sim_thread)(u32)
{
    create_queue(retrace_queue, retrace_slots, 8);
    init_controllers();
    simulation_gate = 0;
    reset_race_clock(0);
    const Local<SchedulerClient> client;
    scheduler_add_client(*client, retrace_queue);
    for (;;) {
        receive(retrace_queue);
        while (try_receive(retrace_queue)) {}  // several retraces make one tick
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
        const bool is_ghost =
            race_mode == RaceMode::Ghost && address_of(car) != address_of(cars[0]) && car.tick_seconds != 0.0f;
        if (!is_ghost) car.tick_seconds = seconds_per_tick;
        car.last_tick = is_ghost ? rounded(race_clock / car.tick_seconds) : -ticks;
        car.time = race_clock;
    }
}

}
