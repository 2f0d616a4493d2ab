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

// Those that more than one screen shows. The others stand beside their screens.
constexpr s32 wrecks_text = 12, series_text = 42, points_text = 130, name_text = 150, time_text = 208;

// The same, of groups.
constexpr s32 transmission_names = 4, engine_names = 6, tyre_names = 7, chassis_names = 8;
constexpr s32 answer_texts = 24, trick_names = 37, series_names = 44, place_names = 54, ordinal_endings = 55;

inline const Live<s16> text_bank_request{0x8013FEC8};  // the language that the player wants
extern Routine<void()> update_text_bank;

}
