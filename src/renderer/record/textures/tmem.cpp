#include "renderer/record/textures/tmem.h"

#include <cstring>

namespace Vantor {

// The console swaps the halves of each word in every other row, so that it can read two rows at once.
constexpr u32 swap_halves = 4;

template <bool split> void Tmem::fill(const LoadOperation& operation, u32 id, const auto& readWord)
{
    const auto put = [this, id](u32 place, u32 value) {
        const u32 bytes = __builtin_bswap32(value);
        std::memcpy(&content[place], &bytes, 4);
        loadIds[place / 4] = id;
    };
    const auto source = operation.source();
    const u32 line = operation.tile.line * (operation.type == LoadOperation::Palette ? 32 : 8), first = operation.tile.tmem * 8;
    const u32 rowStep = operation.type == LoadOperation::Block ? operation.tile.lrt : 0;

    for (u32 row = 0; row < source.rows; ++row) {
        u32 place = first + row * line, swap = row % 2 ? swap_halves : 0, progress = 0;
        for (u32 word = 0; word < source.words; ++word) {
            const auto [high, low] = readWord(row * source.stride, word);
            // Split words have their red and green in the lower half, their blue and alpha in the upper.
            if constexpr (split) {
                put((place ^ swap) % half, (high & 0xFFFF0000) | low >> 16);
                put((place ^ swap) % half + half, high << 16 | (low & 0xFFFF));
            } else {
                put((place ^ swap) % size, high);
                put((place ^ swap ^ swap_halves) % size, low);
            }
            place += split ? 4 : 8;

            // A block tells by its step when it begins a new row.
            for (progress += rowStep; progress >= 2048; progress -= 2048) {
                place += line;
                swap ^= swap_halves;
            }
        }
    }
}

void Tmem::load(const Rdram& rdram, const LoadOperation& operation, u32 id)
{
    lastLoads[operation.tile.tmem % lastLoads.size()] = operation;
    const auto source = operation.source();
    const u32 skew = source.start % 4;
    const u32* const words = rdram.at<u32>(source.start - skew, (source.end - source.start + skew + 3) / 4);
    if (!words) return;

    const auto readBytes = [words, skew](u32 offset) {
        const u32 index = (skew + offset) / 4, shift = (skew + offset) % 4 * 8;
        return shift ? words[index] << shift | words[index + 1] >> (32 - shift) : words[index];
    };
    const auto readColor = [words, skew](u32 row, u32 number) {
        const auto byteAt = [words](u32 place) { return words[place / 4] >> (24 - place % 4 * 8) & 0xFF; };
        const u32 place = skew + row + number * 2;  // nothing may be there behind the last one
        const u32 twice = (byteAt(place) << 8 | byteAt(place + 1)) * 0x10001;
        return std::array{twice, twice};
    };
    const auto readTexels = [readBytes](u32 row, u32 word) {
        return std::array{readBytes(row + word * 8), readBytes(row + word * 8 + 4)};
    };
    const auto readAligned = [words](u32 row, u32 word) {
        return std::array{words[row / 4 + word * 2], words[row / 4 + word * 2 + 1]};
    };

    // A frame loads megabytes, so each kind of load has a loop of its own.
    const auto fillWith = [&](const auto& read) {
        if (operation.tile.isRGBA32()) fill<true>(operation, id, read);
        else fill<false>(operation, id, read);
    };
    if (operation.type == LoadOperation::Palette) fillWith(readColor);
    else if (skew || (source.rows > 1 && source.stride % 4)) fillWith(readTexels);
    else fillWith(readAligned);
}

u32 Tmem::loadOf(u32 start, u32 length) const
{
    const auto ids = std::span(loadIds).subspan(start / 4, length / 4);
    return std::equal(ids.begin() + 1, ids.end(), ids.begin()) ? ids[0] : 0;
}

}
