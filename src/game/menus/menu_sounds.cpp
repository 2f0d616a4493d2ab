/*
 * Picks one sound for a set of pressed buttons and starts it, returning the handle. A button that
 * is not tested falls to the last choice.
 */
#include "game/menus/menu_sounds.h"

#include "game/core/devices/controllers.h"

namespace game {

GAME_ROUTINE(0x800B5F4C, s32, play_menu_move_sound)(u32 buttons)
{
    return play_menu_sound(buttons & button_up ? up_sound : down_sound);
}
GAME_ROUTINE(0x800B5F88, s32, play_menu_confirm_sound)(u32 buttons)
{
    return play_menu_sound(buttons & button_left ? left_sound : right_sound);
}

// When several are pressed together, start is heard before confirm, and confirm before back.
GAME_ROUTINE(0x800B5FC4, s32, play_menu_adjust_sound)(u32 buttons)
{
    return play_menu_sound(buttons & button_start ? pause_sound : buttons & button_a ? confirm_sound : back_sound);
}

GAME_ROUTINE(0x800FEC60, s32, play_menu_toggle_sound)(u32 buttons)
{
    return play_menu_sound(buttons & button_start ? pause_sound : back_sound);
}

}
