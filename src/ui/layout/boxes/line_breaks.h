// How texts, and boxes that stand among them, are broken into lines: at blanks, and without those at a line's end.
#pragma once

#include "ui/layout/boxes/properties.h"

namespace zarnui {

struct LinePiece {
    enum Kind { Letters, Blank, Break } kind;  // what has no blank in it stays together
    float width;

    bool is_gap() const { return kind == Blank && width > 0; }
};

struct LineBreak {
    std::size_t first, end;
    float width = 0;
    bool ends_paragraph = true;
};

constexpr float line_rounding = 0.02f;  // a text fits the box that was made for it

template <class Piece> LineBreak take_line(const std::vector<Piece>& pieces, std::size_t& next, float width)
{
    LineBreak line{next, next};
    float pen = 0;
    while (next < pieces.size()) {
        if (pieces[next].kind == LinePiece::Break) {
            ++next;
            return line;
        }
        if (pieces[next].kind == LinePiece::Blank) {
            pen += pieces[next++].width;
            continue;
        }
        std::size_t end = next;
        for (; end < pieces.size() && pieces[end].kind == LinePiece::Letters; ++end) pen += pieces[end].width;
        if (pen > width + line_rounding && line.end != line.first) {
            line.ends_paragraph = false;
            return line;
        }
        line.end = next = end;
        line.width = pen;
    }
    return line;
}

template <class Piece> float longest_line(const std::vector<Piece>& pieces, std::size_t next, float width)
{
    float longest = 0;
    while (next < pieces.size()) longest = std::max(longest, take_line(pieces, next, width).width);
    return longest;
}

// Where a line begins, and how much wider its blanks are.
struct Alignment {
    float before = 0, per_blank = 0;
};

template <class Piece>
Alignment align_line(const std::vector<Piece>& pieces, const LineBreak& line, float width, TextAlign align)
{
    const float free = std::max(width - line.width, 0.f);
    if (align == TextAlign::Right) return {free};
    if (align == TextAlign::Center) return {free / 2};
    if (align != TextAlign::Justify || line.ends_paragraph) return {};
    float gaps = 0;
    for (std::size_t i = line.first; i < line.end; ++i) gaps += pieces[i].is_gap();
    return {0, gaps > 0 ? free / gaps : 0};
}

}
