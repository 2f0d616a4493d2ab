// Reads the game's display lists: which parts of which images they show, and which letters these are.
#pragma once

#include "cartridge/lettering/fonts.h"
#include "game/core/display_list.h"
#include "game/text/font.h"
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

inline bool shows(const Rectangle& rectangle, const cartridge::Image& letter)
{
    if (rectangle.right - rectangle.left != letter.width || rectangle.bottom - rectangle.top != letter.height) return false;
    for (s32 i = 0; i < letter.width * letter.height; ++i) {
        const u8 shown = rectangle.first_line[i / letter.width * rectangle.line_size + rectangle.column + i % letter.width];
        if (shown != letter.pixels[std::size_t(i)]) return false;
    }
    return true;
}

// Of whichever font; 0 for what is no letter.
inline char letter_in(const Rectangle& rectangle)
{
    for (s32 font = 0; font < game::font_count; ++font)
        for (const auto& [letter, image] : cartridge::lettering_of(font).letters)
            if (shows(rectangle, image)) return letter;
    return 0;
}
