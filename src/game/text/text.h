// Texts: how they are joined, shortened to a width, broken into lines and placed.
#pragma once

#include "guest/routine.h"

namespace game {

// One-byte codes up to a 0. Behind a first byte of 0xFF stand big-endian pairs instead, up to a pair 0.
using Text = Ptr<u8>;

constexpr s16 whole_text = -1;       // where a routine takes a number of characters
constexpr s16 same_place = -0x8000;  // where it takes x or y

constexpr s32 screen_middle = 160;  // from side to side

// Reads and writes a text by its characters, whichever kind it is.
class Codes {
    Text first;

public:
    const bool pairs;

    explicit Codes(Text text) : first(text), pairs(*text == 0xFF)
    {
        if (pairs) ++first;
    }

    u16 operator[](s32 i) const { return pairs ? u16(first[2 * i] << 8 | first[2 * i + 1]) : first[i]; }
    void set(s32 i, u16 code) const
    {
        if (pairs) first[2 * i] = code >> 8, first[2 * i + 1] = code;
        else first[i] = code;
    }

    s32 length(s32 limit = whole_text) const
    {
        s32 i = 0;
        while (i != limit && (*this)[i]) ++i;
        return i;
    }
    s32 bytes(s32 codes) const { return pairs ? 1 + 2 * codes : codes; }
};

extern Routine<Text(Text destination, Text source)> copy_text;
Text copy_within(u32 room, Text destination, Text source);  // what doesn't fit is left out
extern Routine<Text(Text text, Text addition)> append_text;
extern Routine<s32(Text text)> text_length;
extern Routine<void(Text destination, Text source, s16 width)> fit_text_to_width;
extern Routine<void(s16 x, s16 y)> set_text_position;
extern Routine<void(s16 x, s16 y, Text text)> draw_text;
extern Routine<void(s16 x, s16 y, Text format, ...)> draw_text_formatted;
extern Routine<void(s16 x, s16 y, s32 colour, Text text)> draw_text_in_color;
extern Routine<s16(Text text, s16 x)> right_align_text_x, center_text_x;
void draw_centred(s32 x, s32 y, Text text);
extern Routine<void(s16 x, s16 y, s16 width, Text text)> draw_text_fitted;
extern Routine<s16(s16 width, Text text)> measure_text_line;
extern Routine<void(s16 x, s16 y, s16 width, s16 height, s16 page, s16 skipped_lines, Text text)> draw_text_wrapped;

}
