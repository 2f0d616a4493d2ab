// The screens before and after the races. Each runs once a frame while its state lasts.
#pragma once

#include "game/core/game_state.h"
#include "game/core/race_rules.h"

namespace game::frontend {

constexpr Section section = Section::FrontEnd;

extern Routine<void()> run_boot_screen, check_controller_paks, run_start_screen, run_main_menu_screen, run_records_screen,
    run_profile_screen, run_mode_select_screen, run_series_screen, run_race_options_screen, run_car_setup_screen,
    run_pak_manager_screen, run_unlockable_options_screen;

// Whether the game only passes through this screen, on its way to a later one. Then the next screen is already requested.
bool is_passed(u32 next_state);

// Whether the pak that holds a player's profile has been taken out or exchanged.
bool has_lost_his_pak(s32 player);
bool has_a_player_lost_his_pak();

bool has_room_for_profile(s32 port);

inline s32 mode_number() { return s32(RaceMode(race_mode)); }

// What the player wants of a screen that he leaves.
enum class Decision : s32 { None, Confirm, Back };

// Words that several screens use.
constexpr s32 others_text = 31, waiting_text = 151, totals_text = 176;

inline constexpr Global<s32> ghosts_are_offered{0x803AF980};
inline constexpr Global<u8> profile_pages_needed{0x803BA7EB};

}
