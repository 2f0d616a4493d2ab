// Reads the game's display lists: which parts of which images they show, and which letters these are.
#pragma once

#include "cartridge/letters.h"
#include "game/core/display_list.h"
#include "tests/console.h"

#include <vector>

// A part of an image on the screen.
struct Rectangle {
    s32 left, top, right, bottom;
    Ptr<u8> first_line;  // of the image
    s32 line_size;       // in bytes
    s32 column;
};

class PictureReader {
    Ptr<u8> image;
    s32 line_size = 0;

    static Ptr<void> place_of(u32 word) { return Ptr<void>(memory_start | word); }

public:
    std::vector<Rectangle> rectangles;

    void read(Ptr<game::GraphicsCommand> command)
    {
        for (; command->high >> 24 != 0xDF; ++command) {
            const u32 high = command->high, low = command->low, texel = command[1].low;
            const auto edge = [](u32 corner, s32 shift) { return s32(corner >> shift & 0xFFF) / 4; };
            if (high >> 24 == 0xDE) read(place_of(low).as<game::GraphicsCommand>());
            if (high >> 24 == 0xFD)
                image = place_of(low).as<u8>(), line_size = s32((high & 0xFFF) + 1) << (high >> 19 & 3) >> 1;
            if (high >> 24 == 0xE4)
                rectangles.push_back({edge(low, 12), edge(low, 0), edge(high, 12), edge(high, 0),
                                      image + s32(texel >> 5 & 0x7FF) * line_size, line_size, s32(texel >> 21)});
        }
    }
};

// Letters are cut out without the empty columns around them.
inline bool shows(const Rectangle& rectangle, char letter)
{
    const s32 left = cartridge::first_column(letter);
    const s32 width = rectangle.right - rectangle.left;
    for (s32 y = 0; y < cartridge::letter_height; ++y)
        for (s32 x = 0; left + x < cartridge::letter_width; ++x) {
            const s32 column = rectangle.column + x;
            const u8 pair = rectangle.first_line[y * rectangle.line_size + column / 2];
            const bool lit = x < width && (column % 2 ? pair & 0xF : pair >> 4);
            if (lit != cartridge::letter_has(letter, left + x, y)) return false;
        }
    return true;
}

inline char letter_in(const Rectangle& rectangle)
{
    char letter = cartridge::first_letter;
    while (letter < cartridge::last_letter && !shows(rectangle, letter)) ++letter;
    return letter;
}
