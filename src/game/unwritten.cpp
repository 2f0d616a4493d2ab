// Routines that are called from C++ but not written yet. The player's cartridge brings them.

#include "game/core/frame.h"
#include "game/core/nodes.h"
#include "game/hud/hud.h"
#include "game/hud/text.h"
#include "game/race/race.h"
#include "game/vehicle/car.h"

namespace game {

CARTRIDGE_ROUTINE(0x8009002C, node_find_parent);
CARTRIDGE_ROUTINE(0x8008FFD0, node_find_prev_sibling);
CARTRIDGE_ROUTINE(0x800A5B3C, scene_reset);

CARTRIDGE_ROUTINE(0x800013F4, game_clock_update);
CARTRIDGE_ROUTINE(0x800B73E4, init_frame_callbacks);

CARTRIDGE_ROUTINE(0x800C1A00, moving_object_velocity);
CARTRIDGE_ROUTINE(0x800CF06C, car_ground_contact);
CARTRIDGE_ROUTINE(0x800D0424, car_pose_step);
CARTRIDGE_ROUTINE(0x800BCEE4, wheel_orientation_update);
CARTRIDGE_ROUTINE(0x800BCBB8, wheel_contact_update);
CARTRIDGE_ROUTINE(0x800CF604, car_is_in_play);

CARTRIDGE_ROUTINE(0x80094EC8, register_2d_element);
CARTRIDGE_ROUTINE(0x800B42F0, select_font_locked);
CARTRIDGE_ROUTINE(0x800B41C0, set_font_fixed_width);
CARTRIDGE_ROUTINE(0x800B65B4, set_text_depth);
CARTRIDGE_ROUTINE(0x800B74A0, set_text_color);
CARTRIDGE_ROUTINE(0x800B7360, set_text_rgba);
CARTRIDGE_ROUTINE(0x800BE9E8, draw_text_formatted);
CARTRIDGE_ROUTINE(0x800B6788, render_text_glyphs, s2, s0);
CARTRIDGE_ROUTINE(0x800B6748, reset_text_state, a0, a1, a2, a3, t0, t1, t2);

}
