// Numbers as a text that a player can note down and type in again: five bits in each character, and a checksum behind them.
#pragma once

#include "game/text/text.h"

namespace game {

inline constexpr Global<Text> code_alphabet{0x80116FE4};  // 32 characters

// The values of all characters. They are filled in at first use.
constexpr u8 not_in_alphabet = 0xFF;
inline const Live<u8[256]> code_values{0x80116FE8};
inline const Live<u32> code_values_missing{0x801170F8};

// A code is begun, then put together and written, or read and taken apart. What doesn't fit is refused.
extern Routine<bool(u32 data_bits, u32 checksum_bits)> begin_record_code;
extern Routine<bool(u32 value, u32 bits)> put_code_bits;
extern Routine<void(Text code)> write_record_code;
extern Routine<bool(Text code)> read_record_code;
extern Routine<bool(u32& value, u32 bits)> get_code_bits;

}
