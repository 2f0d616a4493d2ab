// Who drives in a race, and how the cars stand before it starts.
#pragma once

#include "game/vehicle/player.h"

namespace game {

enum class Control : u8 { Computer = 0, Player = 6, Empty = 7 };

// It has the index of its car. Those beyond a race's are for the front end, which shows every type.
struct CarSlot {
    Small<u8> track;
    Small<u8> type;
    Small<u8> colours[3];
    Small<u8> grid_place;  // 0 is the front
    Small<u8> flags;
    Small<Control> control;
};
static_assert(sizeof(CarSlot) == 8);
inline constexpr Global<CarSlot[car_types]> car_slots{0x80153E88};

inline bool is_driven(s32 car)
{
    return car_slots[car].control == Control::Player || car_slots[car].control == Control::Computer;
}

constexpr u8 slot_races = 0x80, slot_taken = 0xB0;  // its flags

inline constexpr Global<s8> active_car_count{0x80152744};
inline constexpr Global<u8[most_cars]> car_start_options{0x80146180};  // 1 starts as a wreck that burns, 2 as one that doesn't

// Indices of cars.
inline constexpr Global<s16[most_cars]> player_car_list{0x80143A40}, computer_car_list{0x801527D8}, drone_list{0x80152808};
inline constexpr Global<s16> player_car_count{0x80153FD2}, computer_car_count{0x80152768}, drone_count{0x8015274C};

// Drones take turns. A row of their schedule tells how many move in each tick of a round.
inline constexpr Global<s16> drone_row{0x80153E84}, next_drone_row{0x80153F08}, drone_column{0x80153F24};
inline constexpr Global<s16> next_drone{0x80153F40};  // in their list
constexpr s32 split_screen_rows = 7;                  // further on, with several players

extern Routine<void()> assign_car_slots;
extern Routine<void()> build_car_lists;
extern Routine<void()> init_car_records;  // once the track is loaded

u32 start_state_of(s32 car);
void measure_body(CarRecord& car);  // by its type

extern Routine<void(PlayerRecord& player)> clear_car_part_slots;

}
