// What each player has earned the right to choose. A byte is 1 for each thing that is open.
#pragma once

#include "game/core/race_rules.h"
#include "game/core/series.h"

namespace game {

inline constexpr Global<s8[4][track_count]> open_tracks{0x80150DD8};
inline constexpr Global<s8[4][13]> open_cars{0x80150E30};
inline constexpr Global<s8[4][series_kinds]> open_series{0x80150E88};
inline constexpr Global<s8[4][8]> open_transmissions{0x80150EB8};
inline constexpr Global<s8[4][9]> open_engines{0x80150ED8};
inline constexpr Global<s8[4][5]> open_tyres{0x80150F00};
inline constexpr Global<s8[4][6]> open_chassis{0x80150F40};

// Each opens all of its kind while it is 1. Series go with the tracks.
inline const Live<s16> all_cars_open{0x801164C0}, all_tracks_open{0x801164C2}, all_parts_open{0x801164C4};

// The sequences of buttons that have been pressed to their end.
constexpr s32 code_count = 22;
constexpr s32 extras_code = 21;  // shows the main menu's hidden row
inline constexpr Global<u8[code_count]> codes_entered{0x8011648C};

// Whether a series of a later kind was seen in progress, as after a code: of kind 1, of kind 2 and of kind 3.
inline const Live<u8[series_kinds - 1]> series_reached{0x80150F7D};

// Whether a player may choose this car, transmission, engine, tyre or chassis. The numbers are the lengths of their rows.
extern Routine<s32(s32 player, s32 choice)> frontend_table_get_13, frontend_table_get_8, frontend_table_get_9,
    frontend_table_get_5, frontend_table_get_6;

extern Routine<void()> update_award_tables;                 // from the players' records
extern Routine<s32(s32 track)> any_player_record_flag_set;  // whether one of them may drive there
extern Routine<s32(s32 kind)> any_player_byte_set;          // the same for a series

}
