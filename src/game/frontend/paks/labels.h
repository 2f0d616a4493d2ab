// The words on the screen of the pak manager.
#pragma once

#include "game/frontend/paks/check.h"

namespace game::frontend::paks {

extern Routine<UpdateElement> draw_pak_manager_panel;

// What the list says of a port.
struct PortLine {
    // Takes the bank text as its argument.
    Text format;
    // A number in text_bank_strings, not the text itself.
    s32 text;
};
// line_of picks one of these for each port.
constexpr PortLine no_controller{Text{0x803B889C}, 165}, no_pak{Text{0x803B88A4}, 168}, unusable_pak{Text{0x803B88AC}, 166},
    rumble_pak{Text{0x803B88B4}, 169}, pak_of_game{Text{0x803B88BC}, 159}, pak_with_room{Text{0x803B88C4}, 158},
    full_pak{Text{0x803B88CC}, 161};

// port_format takes a word and the port counted from 1; needs_format takes two texts, a page count
// and two more texts.
constexpr Text port_format{0x803B88D4}, needs_format{0x803B88F0};
constexpr Text slot_format{0x803B88E0}, size_format{0x803B88E8}, free_format{0x803B88EC};
constexpr Text hint_join{0x803B88DC}, list_dot{0x803B88E4}, question_dot{0x803B8900};
constexpr Text rumble_pak_join{0x803B8904}, unusable_pak_join{0x803B8908};

// Numbers for bank_text, except hint_texts, which is looked up through grouped_text.
constexpr s32 title_text = 157, port_text = 123, unusable_text = 167;
constexpr s32 hint_texts = 47, hint_end_text = 83, name_head_text = 84, size_head_text = 87, empty_slot_text = 149;
constexpr s32 page_text = 85, is_free_text = 91, are_free_text = 92, needs_end_text = 155;

}
