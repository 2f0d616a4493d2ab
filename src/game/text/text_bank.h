// Every text of the game, in the player's language.
#pragma once

#include "game/text/text.h"

namespace game {

inline const Live<Ptr<Text>> text_bank_strings{0x8017A4E4};
inline const Live<Ptr<u16>> text_group_first{0x8017A4EC};  // of each group, its place in the grouped texts
inline const Live<Ptr<Text>> grouped_texts{0x8017A4F0};
inline const Live<Ptr<u16>> option_group_first{0x8017A4FC};  // of each group, its place in the options
inline const Live<Ptr<u16>> option_first_text{0x8017A500};   // of each option: its name, which its values follow
inline const Live<Ptr<Text>> option_texts{0x8017A504};

inline Text grouped_text(s32 group, s32 number) { return grouped_texts[text_group_first[group] + number]; }

inline const Live<s16> text_bank_request{0x8013FEC8};  // the language that the player wants
extern Routine<void()> update_text_bank;

}
