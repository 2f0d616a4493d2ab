#include "renderer/record/tmem.h"

#include <cstring>

namespace Vantor {

// The console swaps the halves of each word in every other row, so that it can read two rows at once.
constexpr u32 swap_halves = 4;

// A word of big-endian bytes, at any address.
static u32 readWord(const u8* memory, u32 address)
{
    const u32* const words = reinterpret_cast<const u32*>(memory - address % 4);
    const u32 shift = address % 4 * 8;
    return shift ? words[0] << shift | words[1] >> (32 - shift) : words[0];
}

void Tmem::put(u32 place, u32 value)
{
    const u32 bytes = __builtin_bswap32(value);
    std::memcpy(&content[place], &bytes, 4);
    loadIds[place / 4] = loadId;
}

// Split words have their red and green in the lower half, their blue and alpha in the upper.
void Tmem::putWord(u32 place, u32 high, u32 low, bool split)
{
    if (split) {
        place %= half;
        put(place, (high & 0xFFFF0000) | low >> 16);
        put(place + half, high << 16 | (low & 0xFFFF));
    } else {
        place %= size;
        put(place, high);
        put(place ^ 4, low);
    }
}

void Tmem::load(const Rdram& rdram, const LoadOperation& operation, u32 id)
{
    const auto source = operation.source();
    const auto memory = rdram.bytes(source.start, source.stride * (source.rows - 1) + source.rowBytes);
    if (memory.empty()) return;

    const bool split = operation.tile.isRGBA32(), palette = operation.type == LoadOperation::Palette;
    const u32 line = operation.tile.line * (palette ? 32 : 8);
    const u32 rowStep = operation.type == LoadOperation::Block ? operation.tile.lrt : 0;
    loadId = id;

    for (u32 row = 0; row < source.rows; ++row) {
        u32 place = operation.tile.tmem * 8 + row * line, swap = row % 2 ? swap_halves : 0, progress = 0;
        for (u32 word = 0; word < source.words; ++word) {
            const u32 offset = row * source.stride + word * (palette ? 2 : 8);
            u32 high, low;
            if (palette) {
                const u32 address = source.start + offset;
                const u32 color = u32(rdram.byte(address) << 8 | rdram.byte(address + 1));
                high = low = color << 16 | color;
            } else {
                high = readWord(&memory[offset], source.start + offset);
                low = readWord(&memory[offset] + 4, source.start + offset);
            }
            putWord(place ^ swap, high, low, split);
            place += split ? 4 : 8;

            // A block tells by its step when it begins a new row.
            for (progress += rowStep; progress >= 2048; progress -= 2048) {
                place += line;
                swap ^= swap_halves;
            }
        }
    }
}

u32 Tmem::loadOf(u32 start, u32 length) const
{
    const u32 id = loadIds[start / 4];
    for (u32 i = start / 4; i < (start + length) / 4; ++i)
        if (loadIds[i] != id) return 0;
    return id;
}

}
