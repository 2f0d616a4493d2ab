/*
 * Packs numbers into a buffer of bits and turns it into text, five bits to a character, and back
 * again. To write, call begin_record_code, then put_code_bits for each number, then
 * write_record_code. To read, begin with the same sizes, call read_record_code, then get_code_bits
 * with the same widths in the same order. Buffer, sizes and cursor are shared, so only one code
 * can be in work at a time.
 */
#include "game/saves/codes.h"

#include <algorithm>

namespace game {

const Live<u8[32]> code_buffer{0x8012E618};  // the lowest bit of each byte comes first
const Live<u16> code_bytes{0x801170E8}, code_data_bits{0x801170EC}, code_checksum_bits{0x801170F0}, code_cursor{0x801170F4};

constexpr u32 character_bits = 5, word_bits = 32;

extern Routine<u32()> record_code_checksum;

// Values may cross bytes. The value 5 in three bits from bit 6 sets bit 6 of byte 0 and bit 0 of
// byte 1.
static u32 bits_at(u32 first, u32 count)
{
    u32 value = 0;
    for (u32 i = 0; i < count; ++i) value |= u32(code_buffer[(first + i) / 8] >> (first + i) % 8 & 1) << i;
    return value;
}

static void set_bits(u32 first, u32 count, u32 value)
{
    for (u32 i = 0; i < count; ++i) {
        const u32 bit = 1u << (first + i) % 8;
        Small<u8>& byte = code_buffer[(first + i) / 8];
        byte = value >> i & 1 ? byte | bit : byte & ~bit;
    }
}

// Keeps the cursor within the data, so the checksum behind it can't be read or overwritten as a
// number.
static bool fits(u32 bits) { return bits <= word_bits && code_cursor + bits <= code_data_bits; }
static u32 all_bits() { return u32(code_data_bits) + code_checksum_bits; }
static void clear_buffer() { std::ranges::fill(code_buffer, 0); }

GAME_ROUTINE(0x800DC628, bool, begin_record_code)(u32 data_bits, u32 checksum_bits)
{
    // Builds the table from character back to value on the first call only.
    if (std::exchange(*address_of(code_values_missing), 0))
        for (u32 value = 0; value < 1 << character_bits; ++value) code_values[code_alphabet[value]] = value;

    // Rounds up to whole bytes, in 64 bits so that huge sizes can't wrap round and pass the test
    // below.
    const u64 bytes = (u64(data_bits) + checksum_bits + 7) / 8;
    code_bytes = u16(bytes);
    if (bytes > code_buffer.size() || checksum_bits > word_bits) return false;
    clear_buffer();
    code_data_bits = data_bits;
    code_checksum_bits = checksum_bits;
    code_cursor = 0;
    return true;
}

GAME_ROUTINE(0x800DC1AC, bool, put_code_bits)(u32 value, u32 bits)
{
    if (!fits(bits)) return false;
    set_bits(code_cursor, bits, value | bits_at(code_cursor, bits));
    code_cursor += bits;
    return true;
}

GAME_ROUTINE(0x800DC57C, bool, get_code_bits)(u32& value, u32 bits)
{
    if (!fits(bits)) return false;
    value = bits_at(code_cursor, bits);
    code_cursor += bits;
    return true;
}

// The sum of the data's bytes. For a checksum shorter than a byte, the bits above it start again from its lowest.
GAME_ROUTINE(0x800DC120, u32, record_code_checksum)()
{
    u32 sum = 0;
    // With 5 checksum bits, bit 6 of a byte adds 2, as 6 % 5 is 1. The test for 0 avoids a
    // division by zero.
    for (u32 bit = 0; code_checksum_bits > 0 && bit < code_data_bits; ++bit)
        sum += bits_at(bit, 1) << bit % 8 % code_checksum_bits;
    return sum;
}

GAME_ROUTINE(0x800DC3F8, void, write_record_code)(Text code)
{
    set_bits(code_data_bits, code_checksum_bits, record_code_checksum());
    for (u32 bit = 0; bit < all_bits(); bit += character_bits, ++code)
        *code = code_alphabet[bits_at(bit, std::min(character_bits, all_bits() - bit))];
    *code = 0;
}

GAME_ROUTINE(0x800DC248, bool, read_record_code)(Text code)
{
    clear_buffer();
    for (code_cursor = 0; *code; ++code, code_cursor += character_bits) {
        const u8 value = code_values[*code];
        if (value == not_in_alphabet || code_cursor + character_bits > all_bits()) return false;
        set_bits(code_cursor, character_bits, value);
    }
    // The stored checksum kept only its low bits, so the sum is cut alike. A width of 32 needs the
    // 64-bit shift.
    const u64 checksum = record_code_checksum() % (u64(1) << code_checksum_bits);
    if (checksum != bits_at(code_data_bits, code_checksum_bits)) return false;
    code_cursor = 0;
    return true;
}

}
