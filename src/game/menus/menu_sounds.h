// What the menus answer to the buttons that were pressed. Each returns the sound's handle.
#pragma once

#include "game/sound/effects.h"

namespace game {

inline s32 play_menu_sound(Sound sound) { return start_sound(sound, 0, 1, 0); }
extern Routine<s32(u32 buttons)> play_menu_move_sound;     // up or down
extern Routine<s32(u32 buttons)> play_menu_confirm_sound;  // left or right
extern Routine<s32(u32 buttons)> play_menu_adjust_sound;   // start, confirm or back
extern Routine<s32(u32 buttons)> play_menu_toggle_sound;   // start or back

}
