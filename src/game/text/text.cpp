#include "game/text/text.h"

#include "game/library/format.h"
#include "game/text/font.h"
#include "game/text/text_layer.h"
#include "game/text/text_style.h"

#include <algorithm>

namespace game {

namespace {

// Part of a text as a text of its own.
class Piece : public Local<u8> {
public:
    Piece(const Codes& codes, s32 start, s32 length) : Local(codes.bytes(length + 1))
    {
        if (codes.pairs) (*this)[0] = 0xFF;
        const Codes copy(*this);
        for (s32 i = 0; i < length; ++i) copy.set(i, codes[start + i]);
        copy.set(length, 0);
    }
};

// The code at `end` is what ended the line: 0, a line break, or the space at which it was broken.
struct Line {
    s32 start = 0, end = -1;
};

}

constexpr Global<u8[]> shortening_marker{0x80121DE8};
constexpr s32 shortening_room = 24;  // for the marker and two characters, in pairs
constexpr s32 formatted_room = 256;

extern Routine<s32(Text destination, Text format, ...)> format_text;

GAME_ROUTINE(0x800BE744, s32, text_length)(Text text) { return Codes(text).length(); }

GAME_ROUTINE(0x800BE6A4, Text, copy_text)(Text destination, Text source)
{
    const s32 bytes = text_byte_size(source, whole_text);
    for (s32 i = 0; i < bytes; ++i) destination[i] = source[i];
    return destination;
}

Text copy_within(u32 room, Text destination, Text source)
{
    const Codes codes(source);
    const s32 most = s32(codes.pairs ? room / 2 : room) - 2, bytes = codes.bytes(codes.length(most));
    for (s32 i = 0; i < bytes; ++i) destination[i] = source[i];
    for (s32 i = 0; i <= codes.pairs; ++i) destination[bytes + i] = 0;
    return destination;
}

// Makes pairs of one-byte codes, the last one first, since they take the place of those that follow.
static void widen(Text text)
{
    for (s32 i = text_length(text); i >= 0; --i) {
        text[2 * i + 2] = text[i];
        text[2 * i + 1] = 0;
    }
    *text = 0xFF;
}

GAME_ROUTINE(0x800BE4F0, Text, append_text)(Text text, Text addition)
{
    if (*addition == 0xFF && *text != 0xFF) widen(text);
    const Codes codes(text), added(addition);
    const s32 length = codes.length(), added_length = added.length();
    for (s32 i = 0; i <= added_length; ++i) codes.set(length + i, added[i]);
    return text;
}

// Keeps the last two characters, and as much of the beginning as there is room for.
GAME_ROUTINE(0x800BE7BC, void, fit_text_to_width)(Text destination, Text source, s16 width)
{
    copy_text(destination, source);
    const Codes codes(destination);
    const s32 length = codes.length();
    if (length < 2 || measure_text_width(source, whole_text) <= width) return;

    const Local<u8> tail(shortening_room);
    copy_text(tail, shortening_marker);
    append_text(tail, Piece(codes, length - 2, 2));

    const s32 room = width - measure_text_width(tail, whole_text) - letter_spacing;
    s32 kept = std::max(length - 3, 0);
    codes.set(kept, 0);
    while (kept > 0 && measure_text_width(destination, whole_text) > room) codes.set(--kept, 0);
    append_text(destination, tail);
}

GAME_ROUTINE(0x800B70EC, void, set_text_position)(s16 x, s16 y)
{
    if (x != same_place) text_x = x;
    if (y != same_place) text_y = y;
}

static void draw_aligned(s32 x, s32 y, Text text)
{
    if (text_align_h == AlignH::Centre) x -= measure_text_width(text, whole_text) >> 1;
    if (text_align_h == AlignH::Right) x -= measure_text_width(text, whole_text);
    set_text_position(x, y);
    queue_text(text, whole_text);
}

GAME_ROUTINE(0x800B71D4, void, draw_text)(s16 x, s16 y, Text text)
{
    build_glyph_table(false);
    const s32 height = font->height + font->line_gap;
    s32 top = y;
    if (text_align_v == AlignV::Middle) top -= height / 2;
    if (text_align_v == AlignV::Bottom) top -= height;
    draw_aligned(x, top, text);
}

GAME_ROUTINE(0x800BE4B4, void, draw_text_in_color)(s16 x, s16 y, s32 colour, Text text)
{
    set_text_color(colour);
    draw_text(x, y, text);
}

GAME_ROUTINE(0x800BE9E8, void, draw_text_formatted)(s16 x, s16 y, Text format, Ptr<u32> values)
{
    const Local<u8> text(formatted_room);
    format_within(formatted_room, text, format, values);
    draw_text(x, y, text);
}

// It doesn't know how much room there is, so only others call it.
GAME_ROUTINE(0x800B4360, s32, format_text)(Text destination, Text format, Ptr<u32> values)
{
    return game_format_core(destination, format, values);
}

GAME_ROUTINE(0x800B7170, s16, right_align_text_x)(Text text, s16 x) { return s16(x - measure_text_width(text, whole_text)); }
GAME_ROUTINE(0x800B71A0, s16, center_text_x)(Text text, s16 x) { return s16(x - (measure_text_width(text, whole_text) >> 1)); }

void draw_centred(s32 x, s32 y, Text text) { draw_text(center_text_x(text, x), y, text); }

GAME_ROUTINE(0x800BE9A0, void, draw_text_fitted)(s16 x, s16 y, s16 width, Text text)
{
    const Local<u8> fitted(text_byte_size(text, whole_text) + shortening_room);
    fit_text_to_width(fitted, text, width);
    draw_text(x, y, fitted);
}

static Line next_line(const Codes& codes, const Line& line, s32 width)
{
    s32 start = line.end + 1;
    while (codes[start] == ' ') ++start;

    s32 used = 0;
    s32 last_space = 0;
    for (s32 i = start;; ++i) {
        const u16 code = codes[i];
        if (code == 0 || code == '\n' || code == '\r') return {start, i};
        used += get_char_width(code);
        if (code != ' ') used += letter_spacing;
        else if (codes[i - 1] != ' ') last_space = i;
        if (used > width && last_space) return {start, last_space};
    }
}

GAME_ROUTINE(0x800BDEBC, s16, measure_text_line)(s16 width, Text text)
{
    const Codes codes(text);
    Line line;
    s16 lines = 0;
    do line = next_line(codes, line, width);
    while (++lines < 0x7FFF && codes[line.end]);
    return lines;
}

// Pages are counted from 0. A negative page is the only one, and has room for one more line.
GAME_ROUTINE(0x800BE078, void, draw_text_wrapped)
(s16 x, s16 y, s16 width, s16 height, s16 page, s16 skipped_lines, Text text)
{
    const Codes codes(text);
    const s32 line_height = get_line_height();
    s32 top = y;
    if (text_align_v != AlignV::Top) {
        const s32 block = measure_text_line(width, text) * line_height;
        top -= text_align_v == AlignV::Middle ? block / 2 : block;
    }
    const s32 last_top = top + height - (page < 0 ? 0 : line_height);

    Line line;
    s32 lines = 0;
    s32 current = std::min<s32>(page, 0);
    do {
        line = next_line(codes, line, width);
        const bool earlier = current < page;
        const bool shown = !earlier && lines++ >= skipped_lines;
        if (shown && line.end > line.start) draw_aligned(x, top, Piece(codes, line.start, line.end - line.start));
        if (earlier || shown) top += line_height;

        if (top > last_top - (earlier ? line_height : 0)) {
            if (++current > page) return;
            top = y;  // As the game does: the other pages start at y, however the first is aligned.
        }
    } while (codes[line.end]);
}

}
