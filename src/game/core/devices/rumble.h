// The motors in the controllers. The game sets a level for each; a thread of its own turns them on and off.
#pragma once

#include "game/core/devices/pak_ports.h"
#include "os/devices.h"

namespace game {

extern Routine<s32(s32 port)> pak_port_rumble_flag;
bool player_has_rumble_pak(s32 player);  // or the port plays one for his controller

extern Routine<void(s32 port, s8 level)> set_rumble_level;
extern Routine<void()> enable_rumble;
extern Routine<void()> rumble_pak_update;  // stops all motors, until rumble is enabled again

// For the code that reads and writes paks, which shares their line.
extern Routine<void()> pak_mutex_lock, pak_mutex_unlock;
extern Routine<bool(s32 port)> pak_port_state_is_zero;  // whether its slot is empty
extern Routine<void(u32)> rumble_thread;

}
