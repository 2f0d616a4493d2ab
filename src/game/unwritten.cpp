// Routines that are called from C++ but not written yet. The player's cartridge brings them.

#include "game/core/frame.h"
#include "game/core/game_loop.h"
#include "game/core/nodes.h"
#include "game/core/rumble.h"
#include "game/hud/hud.h"
#include "game/hud/text.h"
#include "game/race/race.h"
#include "game/sound/groups.h"
#include "game/sound/services.h"
#include "game/vehicle/car.h"
#include "game/vehicle/simulation.h"

namespace game {

CARTRIDGE_ROUTINE(0x8009002C, node_find_parent);
CARTRIDGE_ROUTINE(0x8008FFD0, node_find_prev_sibling);

CARTRIDGE_ROUTINE(0x800B73E4, init_frame_callbacks);

CARTRIDGE_ROUTINE(0x800CDEEC, init_race_globals);
CARTRIDGE_ROUTINE(0x800DE45C, init_audio_settings);
CARTRIDGE_ROUTINE(0x800C77C4, init_default_setting_bytes);
CARTRIDGE_ROUTINE(0x800C8B8C, start_sound_system);
CARTRIDGE_ROUTINE(0x800205E4, set_sound_hw_flag);
CARTRIDGE_ROUTINE(0x800A43FC, detect_pak_changes);

CARTRIDGE_ROUTINE(0x800CA3B4, update_game_mode);
CARTRIDGE_ROUTINE(0x800FD238, dispatch_screen);
CARTRIDGE_ROUTINE(0x800DB81C, update_race_flow);
CARTRIDGE_ROUTINE(0x800FBF88, race_frame);
CARTRIDGE_ROUTINE(0x800E6AF8, sim_tick);

CARTRIDGE_ROUTINE(0x800F733C, run_hud_element_callbacks);
CARTRIDGE_ROUTINE(0x800B0868, game_objects_update);
CARTRIDGE_ROUTINE(0x800B82C8, views_reset_all);
CARTRIDGE_ROUTINE(0x800B811C, views_update);
CARTRIDGE_ROUTINE(0x800B37E8, start_hud_element_group);
CARTRIDGE_ROUTINE(0x800B358C, unlink_hud_elements);

CARTRIDGE_ROUTINE(0x800C1A00, moving_object_velocity);
CARTRIDGE_ROUTINE(0x800CF06C, car_ground_contact);
CARTRIDGE_ROUTINE(0x800D0424, car_pose_step);
CARTRIDGE_ROUTINE(0x800BCEE4, wheel_orientation_update);
CARTRIDGE_ROUTINE(0x800BCBB8, wheel_contact_update);
CARTRIDGE_ROUTINE(0x800CF604, car_is_in_play);

CARTRIDGE_ROUTINE(0x80094EC8, register_2d_element);
CARTRIDGE_ROUTINE(0x800B42F0, select_font_locked);
CARTRIDGE_ROUTINE(0x800B4200, select_font, s2);
CARTRIDGE_ROUTINE(0x800B41C0, set_font_fixed_width);
CARTRIDGE_ROUTINE(0x800B65B4, set_text_depth);
CARTRIDGE_ROUTINE(0x800B74A0, set_text_color);
CARTRIDGE_ROUTINE(0x800B7360, set_text_rgba);
CARTRIDGE_ROUTINE(0x800BE9E8, draw_text_formatted);
CARTRIDGE_ROUTINE(0x800B6788, render_text_glyphs, s2, s0);
CARTRIDGE_ROUTINE(0x800B6748, reset_text_state, a0, a1, a2, a3, t0, t1, t2);

CARTRIDGE_ROUTINE(0x8001536C, push_sound_group);
CARTRIDGE_ROUTINE(0x800154A4, pop_sound_group);
CARTRIDGE_ROUTINE(0x800156E8, start_group_song);
CARTRIDGE_ROUTINE(0x80018E2C, song_stop);

}
