// Routines of the cars that are not written yet. The player's cartridge brings them.

#include "game/vehicle/car_update.h"
#include "game/vehicle/contact.h"
#include "game/vehicle/pace.h"
#include "game/vehicle/placement.h"
#include "game/vehicle/progress.h"
#include "game/vehicle/slots.h"

namespace game {

CARTRIDGE_ROUTINE(0x800FAF6C, assign_car_slots);
CARTRIDGE_ROUTINE(0x800EC914, build_car_lists);
CARTRIDGE_ROUTINE(0x800EC2F8, init_car_records);
CARTRIDGE_ROUTINE(0x800B27E4, clear_player_event_slots);
CARTRIDGE_ROUTINE(0x800E543C, car_track_step);
CARTRIDGE_ROUTINE(0x800C54F0, respawn_car);
CARTRIDGE_ROUTINE(0x800C55E4, post_mode_player_event);
CARTRIDGE_ROUTINE(0x800C69C0, nudge_point_toward);
CARTRIDGE_ROUTINE(0x800D24C8, car_pass_section_gate);
CARTRIDGE_ROUTINE(0x800D1AB0, compute_race_positions);
CARTRIDGE_ROUTINE(0x800CF69C, update_cars_track_progress);
CARTRIDGE_ROUTINE(0x800F93A0, update_computer_car_pace);
CARTRIDGE_ROUTINE(0x800D4EF4, cars_extrapolate_render_pose);

}
