// The boxes that stand over a race while it is paused.
#pragma once

#include "game/core/game_state.h"
#include "game/text/elements.h"

namespace game {

// The settings screens have no box: they draw themselves.
enum class MenuBox : s32 { None, Pause, Sound, ScreenPosition, Controls, Settings, RumblePaks, Restart, Leave };
inline MenuBox open_menu_box() { return MenuBox(s32(open_menu_number)); }
extern Routine<void(MenuBox kind)> set_menu_box_kind;
extern Routine<void()> update_title_panel;  // to the width of its text

enum class PauseItem : s32 { Resume, Settings, Controls, Sound, ScreenPosition, RumblePaks, Restart, Leave };
constexpr s32 pause_item_count = 8;

inline const Live<s32> race_menu_player{0x8015698C};  // who has opened it, and alone steers it
inline const Live<PauseItem> race_menu_cursor{0x80149D98};
inline const Live<u8> race_menu_pad_missing{0x80117350};
inline const Live<u8> race_menu_confirm{0x80117354};  // whether the answer to a question is yes

// The middle of a box's top edge.
struct BoxPlace {
    Small<s16> x, y;
};
inline constexpr Global<BoxPlace> box_place{0x80117280};

struct RumblePlace {
    GAP(0x00, 0x10)
    s32 x, y;
};
inline constexpr Global<RumblePlace[4][4]> rumble_places{0x80117100};  // by the number of players, from 1

// The parts of the boxes, as the cartridge describes them.
inline constexpr Global<ElementDescriptor> pause_background{0x80117284}, pause_title{0x801172A8}, pause_items{0x801172CC},
    pause_question{0x801172F0}, pause_rumble_paks{0x80117314};
extern Routine<UpdateElement> draw_pause_title, draw_pause_items, draw_pause_confirm, draw_pause_rumble_status;
extern Routine<UpdateElement> set_element_colour_once, set_pause_item0_colour;

}
