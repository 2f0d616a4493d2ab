#include "diagnostics/access_size.h"

#include <algorithm>
#include <initializer_list>

namespace dravik {

constexpr u8 halfword = 0x66, scalar_double = 0xF2, scalar_float = 0xF3, lock = 0xF0, escape = 0x0F;

static bool is_among(u8 byte, std::initializer_list<u8> bytes) { return std::ranges::count(bytes, byte); }

// Of an instruction whose opcode follows the escape. `word` is its size if it works on the general registers.
static std::size_t escaped_size(u8 opcode, u8 prefix, std::size_t word)
{
    constexpr u8 moves = 0x40, sets = 0x90;                                   // each with sixteen conditions
    if (is_among(opcode, {0xB6, 0xBE}) || (opcode & 0xF0) == sets) return 1;  // movzx, movsx
    if (is_among(opcode, {0xB7, 0xBF, 0xC4})) return 2;                       // movzx, movsx, pinsrw
    if (opcode == 0xAF || (opcode & 0xF0) == moves) return word;              // imul
    if (is_among(opcode, {0x2A, 0x6E}) || (opcode == 0x7E && prefix == halfword))
        return std::max<std::size_t>(word, 4);                              // cvtsi, movd
    if (is_among(opcode, {0x2E, 0x2F})) return prefix == halfword ? 8 : 4;  // comis
    if (is_among(opcode, {0x12, 0x13, 0x16, 0x17, 0x7E, 0xD6})) return 8;   // halves of a vector
    if (is_among(opcode, {0x6F, 0x7F})) return 16;                          // movdq
    return prefix == scalar_float ? 4 : prefix == scalar_double ? 8 : 16;
}

std::size_t access_size(const u8* code)
{
    constexpr u8 wide = 0x08;
    u8 prefix = 0;
    while (is_among(*code, {halfword, scalar_double, scalar_float, lock})) prefix = *code++;
    const u8 extension = (*code & 0xF0) == 0x40 ? *code++ : 0;
    const std::size_t word = extension & wide ? 8 : prefix == halfword ? 2 : 4;

    const u8 opcode = *code;
    if (opcode == escape) return escaped_size(code[1], prefix, word);
    if (is_among(opcode, {0x62, 0xC4, 0xC5})) return 32;  // the C library copies with long vectors
    if (opcode == 0x63) return 4;                         // movsxd
    return opcode % 2 ? word : 1;
}

}
