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
constexpr u32 state_race_load = 0x40000;
constexpr u32 state_countdown = 0x200000;
constexpr u32 state_race_runs = 0x400000;
constexpr u32 state_race_menu = 0x00800000;
constexpr u32 state_race_end = 0x01000000;

constexpr u32 screen_states = 0x7C03FFFE;
constexpr u32 race_stages = 0x007C0000;  // in which cars are on a track

inline constexpr Global<u32> state_flags{0x801174B4};
inline constexpr Global<u32> requested_state_flags{0x801174B8};  // other ones take effect with the next frame
extern Routine<void(u32 state)> request_game_state;
extern Routine<void()> update_game_mode;  // enters the requested state

// The screen to which the front end goes by itself, through those before it; state_start when it stands still.
inline constexpr Global<u32> target_screen_flags{0x801174BC};

// Runs the screen of the current state. Those of the front end stand in frontend/screens.h.
extern Routine<void()> dispatch_screen;
extern Routine<void()> run_demo_race_state, run_settings_screen, run_controls_screen, run_sound_screen,
    screen_position_menu_update;

}
