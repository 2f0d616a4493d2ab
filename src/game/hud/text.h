// Texts, and the font they are measured and drawn in.
#pragma once

#include "os/messages.h"

namespace game {

// One-byte codes up to a 0. Behind a first byte of 0xFF stand big-endian pairs instead, up to a pair 0.
using Text = Ptr<u8>;

constexpr s16 whole_text = -1;       // where a routine takes a number of characters
constexpr s16 same_place = -0x8000;  // where it takes x or y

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

struct Glyph {
    Ptr<u8> kerning;  // by the glyph before this one: how far to move back
    Small<u8> code, page, left, top, right, bottom;
    GAP(0x0A, 0x0C)

    s32 width() const { return right - left + 1; }
};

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

enum class AlignH : s32 { Left, Centre, Right };
enum class AlignV : s32 { Middle = 1, Top = 3, Bottom = 4 };

inline constexpr Global<MessageQueue> text_lock{0x801461D0};  // of the font
constexpr s8 no_font = -1;
constexpr u8 font_count = 16, first_page_file = 22, first_glyph_file = 38;  // each font is made of two
inline constexpr Global<s8> current_font{0x80149DA0};
inline constexpr Global<Ptr<Font>> font{0x801497F0};
inline constexpr Global<s8> line_spacing{0x80149B60};
inline constexpr Global<s8> letter_spacing{0x80149B70};
inline constexpr Global<AlignH> text_align_h{0x80118E20};
inline constexpr Global<AlignV> text_align_v{0x80118E24};
inline constexpr Global<s16> text_x{0x80149D92};
inline constexpr Global<s16> text_y{0x80149D9E};
inline constexpr Global<f32> text_depth{0x80114744};   // below 0 texts go to the layer, else into the picture at once
inline constexpr Global<u32> text_colour{0x80149B48};  // red, green, blue, alpha
inline constexpr Global<f32> text_alpha{0x80114748};

// How texts are drawn.
inline constexpr Global<u32> drawing_flags{0x80149B88};
constexpr u32 draws_with_depth = 0x10, draws_with_alpha = 0x20, tall_picture = 0x8000;

// text_bank.cpp: all in the player's language.
inline constexpr Global<Ptr<Text>> text_bank_strings{0x8017A4E4};
inline constexpr Global<Ptr<u16>> text_group_first{0x8017A4EC};  // of each group, its place in the grouped texts
inline constexpr Global<Ptr<Text>> grouped_texts{0x8017A4F0};
inline constexpr Global<Ptr<u16>> option_group_first{0x8017A4FC};  // of each group, its place in the options
inline constexpr Global<Ptr<u16>> option_first_text{0x8017A500};   // of each option: its name, which its values follow
inline constexpr Global<Ptr<Text>> option_texts{0x8017A504};

inline constexpr Global<s16> text_bank_request{0x8013FEC8};  // the language that the player wants
extern Routine<void()> init_text_bank, update_text_bank;

// font.cpp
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

// text_style.cpp
extern Routine<void(f32 depth)> set_text_depth;
extern Routine<void(AlignH horizontal, AlignV vertical)> set_text_alignment;
constexpr s32 pulsing_colour = 22;
extern Routine<void(s32 colour)> set_text_color;  // of the game's palette
extern Routine<void(s32 red, s32 green, s32 blue, s32 alpha)> set_text_rgba;
extern Routine<void(u32 strong, u32 weak)> set_text_pulse_colors;
extern Routine<void(u32& colour, f32& alpha, s16& x, s16& y, s8& font, s8& line_spacing, s8& letter_spacing)> reset_text_state;

// text_layer.cpp
extern Routine<void(f32 alpha)> set_2d_alpha;                            // to 255; outside that all is opaque
extern Routine<void(s16 spacing)> set_line_spacing, set_letter_spacing;  // below 0 for the font's own
extern Routine<void(bool drawn)> draw_text_layer;                        // at the end of a frame
extern Routine<void()> reset_text_layer;                                 // at its start
extern Routine<s32(Text text, s16 limit)> text_byte_size;
extern Routine<void(Text text, s16 limit)> queue_text;

// text.cpp
extern Routine<Text(Text destination, Text source)> copy_text;
extern Routine<Text(Text text, Text addition)> append_text;
extern Routine<s32(Text text)> text_length;
extern Routine<void(Text destination, Text source, s16 width)> fit_text_to_width;
extern Routine<void(s16 x, s16 y)> set_text_position;
extern Routine<void(s16 x, s16 y, Text text)> draw_text;
extern Routine<void(s16 x, s16 y, Text format, ...)> draw_text_formatted;
extern Routine<s32(Text destination, Text format, ...)> format_text;
extern Routine<void(s16 x, s16 y, s32 colour, Text text)> draw_text_in_color;
extern Routine<s16(Text text, s16 x)> right_align_text_x, center_text_x;
extern Routine<void(s16 x, s16 y, s16 width, Text text)> draw_text_fitted;
extern Routine<s16(s16 width, Text text)> measure_text_line;
extern Routine<void(s16 x, s16 y, s16 width, s16 height, s16 page, s16 skipped_lines, Text text)> draw_text_wrapped;

}
