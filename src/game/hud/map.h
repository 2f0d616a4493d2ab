// The track seen from above, with a dot for each car. All views share it.
#pragma once

#include "game/text/elements.h"
#include "game/text/text.h"

namespace game {

// Its image is square and has four bits a pixel, the lowest row first. The track is painted into it once in a race, or when
// the player chooses the other size.
extern Routine<UpdateElement> draw_hud_track_map;
constexpr s32 map_is_unpainted = 0x10;  // its detail at first
constexpr u8 map_road_colour = 14, map_edge_colour = 13;
constexpr Text small_map{0x80120E40}, large_map{0x80120D04};  // four views take the small one

// Decides which car each dot shows: the last ones, which are drawn over the others, are the players'.
extern Routine<UpdateElement> draw_hud_map_slots;
inline constexpr Global<s16> track_map_slots_ready{0x80142D70};

// The image of a dot has a square cell for each player, then others.
extern Routine<UpdateElement> draw_hud_track_map_car;  // its detail is its number
constexpr s32 computer_dot = 7;

// Shows in the last lap, and waves.
extern Routine<UpdateElement> draw_hud_track_map_finish;
constexpr s32 finish_flag_cells = 5;

}
