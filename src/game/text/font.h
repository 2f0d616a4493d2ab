// The current font: which glyph stands for a code, how wide texts are, and how they are drawn.
#pragma once

#include "game/text/text.h"
#include "os/messages.h"

namespace game {

struct Glyph {
    Ptr<u8> kerning;  // by the glyph before this one: how far to move back
    Small<u8> code, page, left, top, right, bottom;
    GAP(0x0A, 0x0C)

    s32 width() const { return right - left + 1; }
};

constexpr u8 page_of_four_bits = 1;  // its format; the texels of others have eight
struct Font {
    GAP(0x00, 0x01)
    Small<u8> page_format, height, line_gap;
    Small<s8> line_spacing;
    GAP(0x05, 0x06)
    Small<u8> cell_width, space_width;
    Small<s8> letter_spacing;
    Small<u8> fixed_width, kerned, pages, glyphs;
    GAP(0x0D, 0x10)
};

inline constexpr Global<MessageQueue> text_lock{0x801461D0};  // of the font
constexpr s8 no_font = -1;
constexpr u8 font_count = 16;
constexpr s32 title_font = 13, large_font = 10, plain_font = 11, small_font = 12, time_font = 2;  // those of most texts
inline const Live<s8> current_font{0x80149DA0};
inline const Live<Ptr<Font>> font{0x801497F0};
inline const Live<Ptr<Glyph>> glyphs{0x80149800};
inline const Live<s8> line_spacing{0x80149B60};
inline const Live<s8> letter_spacing{0x80149B70};

extern Routine<s32(s32 font)> select_font_locked;     // returns the one before
extern Routine<s32(s32 font)> select_font;            // for who holds the lock
extern Routine<s32(s32 fixed)> set_font_fixed_width;  // returns what it was
extern Routine<void(bool afresh)> build_glyph_table;
extern Routine<s32()> get_font_height, get_font_line_gap, get_extra_line_spacing, get_letter_spacing;
extern Routine<s16()> get_font_line_advance;  // without the extra spacing
extern Routine<s16()> get_line_height;
extern Routine<s32(u16 code)> get_char_width;
extern Routine<s32(Text text, s16 limit)> measure_text_width;
extern Routine<void(Text text, s32 bytes)> render_text_glyphs;

}
