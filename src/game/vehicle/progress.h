// How far each car has come: gates, laps and places.
#pragma once

#include "game/vehicle/player.h"

namespace game {

constexpr s32 most_laps = 8;

inline constexpr Global<s8> laps_left{0x80152014};  // for the car that leads
inline constexpr Global<s8> all_cars_coast{0x80152718};

// By player.
inline constexpr Global<u8[4]> result_laps{0x80144018};
inline constexpr Global<f32[4][most_laps]> lap_times{0x80149A78};
inline constexpr Global<f32[4]> best_lap_times{0x80144DA8};
inline constexpr Global<f32[4]> lap_start_time{0x80142AC8};
inline constexpr Global<f32[4]> lap_flash_time{0x80142770}, lap_flash_timer{0x80142740};  // the last lap, and how long it shows

extern Routine<void(CarRecord& car, f32 time)> car_pass_section_gate;
extern Routine<void(s32 player, f32 time)> record_lap_time;

// Digits as numbers. Format 'f' has six, from tens of minutes to hundredths, and a 0; 'c' has three of whole seconds.
extern Routine<void(f32 seconds, Ptr<u8> digits, u8 format)> split_time_digits;

// Once a frame.
extern Routine<void()> compute_race_positions;
extern Routine<void()> update_cars_track_progress;

extern Routine<s32(s32 car)> car_is_in_play;  // not wrecked, nor just back

}
