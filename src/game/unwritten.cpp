// Routines that are called from C++ but not written yet. The player's cartridge brings them.

#include "game/battle/battle.h"
#include "game/core/game_state.h"
#include "game/core/upwards.h"
#include "game/frontend/screens.h"
#include "game/hud/upwards.h"
#include "game/loop/game_loop.h"
#include "game/loop/screens.h"
#include "game/menus/pause_box.h"
#include "game/menus/settings_screens.h"
#include "game/race/recordings.h"
#include "game/race/upwards.h"
#include "game/saves/coins.h"
#include "game/saves/paks.h"
#include "game/scene/nodes.h"
#include "game/scene/upwards.h"
#include "game/vehicle/upwards.h"

namespace game {

CARTRIDGE_ROUTINE(0x800FBF88, race_frame);

CARTRIDGE_ROUTINE(0x800C3578, reset_trick_state);

CARTRIDGE_ROUTINE(0x800A2504, mark_save_dirty);
CARTRIDGE_ROUTINE(0x800A2378, flush_save_file);
CARTRIDGE_ROUTINE(0x800CBE8C, close_save_file);
CARTRIDGE_ROUTINE(0x800C7308, pak_file_release);
CARTRIDGE_ROUTINE(0x800A3424, set_note_in_use);
CARTRIDGE_ROUTINE(0x800DE20C, pak_message_loop);

}

namespace game::battle {

CARTRIDGE_ROUTINE(0x80391B00, mode_overlay_view_icons);
CARTRIDGE_ROUTINE(0x803925D0, setup_mode46_hud);
CARTRIDGE_ROUTINE(0x8039244C, close_mode_panels);
CARTRIDGE_ROUTINE(0x803914B4, push_player_event);
CARTRIDGE_ROUTINE(0x8038CA24, reset_player_mode_fields);
CARTRIDGE_ROUTINE(0x8038C910, start_car_process);

CARTRIDGE_ROUTINE(0x803914A8, clear_pickup_spawn_count);
CARTRIDGE_ROUTINE(0x80391490, count_pickup_spawn_point);
CARTRIDGE_ROUTINE(0x8039133C, build_pickup_spawn_table);
CARTRIDGE_ROUTINE(0x8038D3A4, apply_player_damage);
CARTRIDGE_ROUTINE(0x8038D798, apply_splash_damage);

}

namespace game::frontend {

CARTRIDGE_ROUTINE(0x80394058, run_records_screen);
CARTRIDGE_ROUTINE(0x8039842C, run_profile_screen);
CARTRIDGE_ROUTINE(0x80399D10, run_mode_select_screen);
CARTRIDGE_ROUTINE(0x8039C140, run_series_screen);
CARTRIDGE_ROUTINE(0x8038E5DC, run_race_options_screen);
CARTRIDGE_ROUTINE(0x803A1EAC, run_car_setup_screen);
CARTRIDGE_ROUTINE(0x8039C910, run_unlockable_options_screen);
CARTRIDGE_ROUTINE(0x80391470, reset_frontend_car_slots);
CARTRIDGE_ROUTINE(0x8039156C, reset_car_model_cache);

}

// The demonstration cartridge needs these, though it has no paks and no races so far: here they do next to nothing.

namespace game {

GAME_STAND_IN(0x800F7A98, s32, profile_item_bit_test)(s32, s32) { return false; }
GAME_STAND_IN(0x800F7C20, void, set_profile_course_bit)(s32, s32) {}

GAME_STAND_IN(0x800DB1E0, void, run_settings_screen)() { set_menu_box_kind(MenuBox::Pause); }
GAME_STAND_IN(0x800D91A0, void, run_controls_screen)() { set_menu_box_kind(MenuBox::Pause); }
GAME_STAND_IN(0x800D7634, void, run_sound_screen)() { set_menu_box_kind(MenuBox::Pause); }
GAME_STAND_IN(0x800B8C14, void, screen_position_menu_update)() { set_menu_box_kind(MenuBox::Pause); }

GAME_STAND_IN(0x800A4508, void, start_pak_thread)(Ptr<ShowPakMessage>) {}
GAME_STAND_IN(0x800A377C, void, service_controller_paks)(s32, s32) {}
GAME_STAND_IN(0x800A3508, s32, bytes_to_pak_pages)(u32 bytes) { return s32(bytes + 255) / 256; }
GAME_STAND_IN(0x800A43FC, void, detect_pak_changes)() {}
GAME_STAND_IN(0x800C813C, void, pak_scan_game_notes)(s32, s32) {}

GAME_STAND_IN(0x800FD024, void, run_demo_race_state)() { request_game_state(state_boot_screen); }

}

namespace game::battle {

GAME_STAND_IN(0x8038A8CC, void, reset_ground_marks)() {}
GAME_STAND_IN(0x8038A408, void, place_ground_mark)(const Vec3&, s32) {}

}

namespace game::frontend {

GAME_STAND_IN(0x8038A400, void, check_controller_paks)() { request_game_state(state_start_screen); }
GAME_STAND_IN(0x80390418, void, run_main_menu_screen)() { request_game_state(state_start_screen); }
GAME_STAND_IN(0x803990D0, void, run_pak_manager_screen)() { request_game_state(state_pak_check); }

}
