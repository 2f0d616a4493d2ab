// What the game is busy with: a screen, or a stage of a race. There is a bit for each.
#pragma once

#include "guest/routine.h"

namespace game {

constexpr u32 state_start = 0x1;
constexpr u32 state_boot_screen = 0x2;
constexpr u32 state_pak_check = 0x40000000;
constexpr u32 state_start_screen = 0x4;
constexpr u32 state_demo_race = 0x8;
constexpr u32 state_main_menu = 0x10;
constexpr u32 state_profiles = 0x20;
constexpr u32 state_race_kinds = 0x40;
constexpr u32 state_race_options = 0x80;
constexpr u32 state_car_setup = 0x100;
constexpr u32 state_settings = 0x200, state_controls = 0x400, state_sounds = 0x800, state_screen_position = 0x1000;
constexpr u32 state_records = 0x2000;
constexpr u32 state_series = 0x4000;
constexpr u32 state_pak_manager = 0x04000000;
constexpr u32 state_unlockable_options = 0x08000000;
constexpr u32 state_unused_texts = 0x10000000, state_unused_models = 0x20000000;  // no screen belongs to these
constexpr u32 state_race_load = 0x40000;
constexpr u32 state_race_start = 0x80000;
constexpr u32 state_countdown = 0x200000;
constexpr u32 state_green_light = 0x100000;
constexpr u32 state_race_runs = 0x400000;
constexpr u32 state_race_menu = 0x00800000;
constexpr u32 state_race_end = 0x01000000;
constexpr u32 state_results = 0x02000000;

constexpr u32 screen_states = 0x7C03FFFE;
constexpr u32 front_end_states = screen_states & ~state_demo_race;
constexpr u32 race_states = 0x03FC0000;
constexpr u32 race_stages = 0x007C0000;  // in which cars are on a track

inline const Live<u32> state_flags{0x801174B4};
inline const Live<u32> requested_state_flags{0x801174B8};  // other ones take effect with the next frame
extern Routine<void(u32 state)> request_game_state;
inline bool is_demo_race() { return state_flags & state_demo_race; }

// The screen to which the front end goes by itself, through those before it; state_start when it stands still.
inline const Live<u32> target_screen_flags{0x801174BC};

inline const Live<s32> open_menu_number{0x801170FC};  // over the race, which stands still; 0 for none
inline const Live<u8> race_restart_flag{0x80114650};  // a race that is driven again keeps its scene
inline constexpr Global<u8> race_finished{0x8013FECB};
inline constexpr Global<u8> race_was_cut_short{0x80142690};  // by its clock or its goal, not at the finish line

// What the front end has been through since the game began.
inline const Live<u8> paks_started{0x80149794}, start_completed{0x801497C4}, title_was_seen{0x80149414};
inline const Live<u8> menu_was_open{0x801461F8}, front_end_aborted{0x80157244};

}
