// The menu in which each player binds the game's actions to controls. Its first ten rows are those actions.
#pragma once

#include "game/menus/bindings.h"

namespace game::controls {

enum Row : s32 { Throttle, Brake, Steer, Unlisted = 8, Rumble = control_count, Defaults, row_count };

// By player.
inline const Live<u8[4]> is_open{0x8015418C};
inline const Live<s16[4]> cursors{0x8014A0F8}, first_rows{0x8014A100};
inline const Live<u8[4][control_count]> clashes{0x80149DA8};  // of each action, whether another has its control

inline const Live<s16> visible_rows{0x8014A10A};
constexpr s32 rumble_levels = 3;

// A player's panel over a race, in pixels.
struct Panel {
    s32 left, top, width, height, middle, help_y;
};
inline constexpr Global<Panel[4][4]> panels{0x80113EE0};  // by the number of views, from 1
constexpr s32 title_height = 24, row_height = 16;

inline bool is_listed(s32 row) { return row != Unlisted; }
inline s32 line_of(s32 row) { return row - (row > Unlisted); }

}
