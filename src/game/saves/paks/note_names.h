// Paks spell the names of their notes in characters of their own.
#pragma once

#include "game/text/text.h"

namespace game {

inline constexpr Global<u16[256]> pak_characters{0x8011EAEC};  // the game's code for each

// Codes that a pak doesn't know are left out; what remains of the room is filled with zeros.
extern Routine<void(Ptr<u8> characters, Text text, s32 room)> text_to_pak_chars;

// Without the blanks at its end. The text needs room for pairs.
extern Routine<void(Text text, Ptr<u8> characters, s32 count)> pak_chars_to_text;

}
