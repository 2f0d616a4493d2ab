// The motors in the controllers. The game sets a level for each; a thread of its own turns them on and off.
#pragma once

#include "os/devices.h"
#include "os/paks.h"

namespace game {

struct PakPortRecord {
    GAP(0x000, 0x001)
    Small<u8> state;
    GAP(0x002, 0x006)
    Small<u8> has_rumble_pak;
    GAP(0x007, 0x00C)
    OSPfs pak;
    GAP(0x074, 0x07C)
    Small<u8> motor_runs;
    Small<s8> wanted_level, level;  // from 10 on the motor runs all the time
    GAP(0x07F, 0x080)
    Small<s16> phase;
    GAP(0x082, 0x304)
};
static_assert(sizeof(PakPortRecord) == 772);

inline const Live<PakPortRecord[4]> pak_ports{0x80144030};

extern Routine<s32(s32 port)> pak_port_rumble_flag;
bool player_has_rumble_pak(s32 player);  // or the port plays one for his controller

extern Routine<void(s32 port, s8 level)> set_rumble_level;
extern Routine<void()> enable_rumble;
extern Routine<void()> rumble_pak_update;  // stops all motors, until rumble is enabled again

// For the code that reads and writes paks, which shares their line.
extern Routine<void()> pak_mutex_lock, pak_mutex_unlock;
extern Routine<void(u32)> rumble_thread;

}
