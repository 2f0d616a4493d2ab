// A guest who has set a record enters a name for it.
#pragma once

#include "game/text/text.h"

namespace game {

inline constexpr Global<u8[4]> enters_name{0x80143F18};  // by player
inline constexpr Global<s16> results_course{0x80142528};
inline const Live<s32[4]> last_name_numbers{0x801148D4};  // by port; nobody at first

inline constexpr Global<Text[22]> banned_words{0x801149B4};  // up to an empty one
constexpr Text results_key_names[] = {Text{0x801149B0}, Text{0x801149A8}, Text{0x801149AC}};

extern Routine<void()> prepare_name_entry;
extern Routine<void(s32 player)> update_name_entry, draw_name_entry_keyboard;

// Finds or enters it among the names of records, and returns its number there.
extern Routine<s32(Text name)> store_name_in_table;

extern Routine<bool(Text name)> censor_name;  // tells whether it had to

}
