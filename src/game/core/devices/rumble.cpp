#include "game/core/devices/rumble.h"

#include "game/core/devices/controllers.h"
#include "game/core/devices/scheduler.h"
#include "game/hooks.h"

#include <algorithm>

namespace game {

constexpr Global<MessageQueue> retrace_queue{0x80154378};
constexpr Global<Message> retrace_slot{0x8015439C};
const Live<u8> rumble_allowed{0x8011EAE4};

constexpr s32 phases = 10;
constexpr s32 highest_level = 40, first_steady_level = 10;
constexpr Global<u16[first_steady_level]> patterns{0x8011ECEC};  // a bit for each phase

// A motor that doesn't answer is initialised once more. If it still doesn't, its thread tries again with the next retrace.
static void switch_motor(s32 port, bool on)
{
    PakPortRecord& record = pak_ports[port];
    const auto pak = address_of(record.pak);
    if (bool(record.motor_runs) == on) return;
    bool done = osMotorAccess(pak, on) == 0;
    if (!done && osMotorInit(address_of(controller_answers), pak, port) == 0) done = osMotorAccess(pak, on) == 0;
    if (done) record.motor_runs = on;
}

// The level rises at once and falls step by step.
static bool motor_shall_run(PakPortRecord& record)
{
    record.phase = (record.phase + 1) % phases;
    record.level = std::max(std::min<s32>(record.wanted_level, highest_level), record.level - 1);
    if (record.level <= 0) return false;
    return record.level >= first_steady_level || patterns[record.level] >> record.phase & 1;
}

static void update_motor(s32 port)
{
    PakPortRecord& record = pak_ports[port];
    if (!dravik::rumble_pak_query_hook(record.has_rumble_pak)) return switch_motor(port, false);
    const bool runs = motor_shall_run(record);
    if (rumble_allowed) return switch_motor(port, runs);
    if (record.motor_runs) osMotorInit(address_of(controller_answers), address_of(record.pak), port);
    switch_motor(port, false);
}

GAME_ROUTINE(0x80094FC4, s32, pak_port_rumble_flag)(s32 port)
{
    return port >= 0 && port < port_count ? s8(pak_ports[port].has_rumble_pak) : 0;
}

bool player_has_rumble_pak(s32 player)
{
    return dravik::rumble_pak_query_hook(pak_port_rumble_flag(player_inputs[player].port));
}

GAME_ROUTINE(0x8008A77C, void, rumble_thread)(u32)
{
    create_queue(retrace_queue, address_of(retrace_slot), 1);
    const Local<SchedulerClient> client;
    scheduler_add_client(scheduler, *client, retrace_queue);
    for (;;) {
        receive(retrace_queue);
        const Lock lock(controller_line());
        for (s32 port = 0; port < port_count; ++port) update_motor(port);
    }
}

GAME_ROUTINE(0x800A13C4, void, set_rumble_level)(s32 port, s8 level) { pak_ports[port].wanted_level = level; }
GAME_ROUTINE(0x800A14FC, void, enable_rumble)() { rumble_allowed = 1; }

GAME_ROUTINE(0x800A13E8, void, rumble_pak_update)()
{
    rumble_allowed = 0;
    const Lock lock(controller_line());
    for (s32 port = 0; port < port_count; ++port) {
        PakPortRecord& record = pak_ports[port];
        if (!dravik::rumble_pak_query_hook(record.has_rumble_pak)) continue;
        record.wanted_level = 0;
        osMotorInit(address_of(controller_answers), address_of(record.pak), port);
        if (osMotorAccess(address_of(record.pak), 0) == 0) record.motor_runs = 0;
    }
}

GAME_ROUTINE(0x8008A6A4, bool, pak_port_state_is_zero)(s32 port) { return !pak_ports[port].ready; }
GAME_ROUTINE(0x8008A704, void, pak_mutex_lock)() { receive(controller_line()); }
GAME_ROUTINE(0x8008A6D0, void, pak_mutex_unlock)() { try_send(controller_line(), nullptr); }

}
