// Texts and boxes that stand beside each other in lines, like the words of a paragraph.
#pragma once

#include "ui/layout/boxes/line_breaks.h"
#include "ui/layout/boxes/sizing.h"

#include <span>

namespace zarnui {

// How many of a block's children share lines, from the first on. None for a text alone, which breaks its lines itself.
std::size_t count_in_lines(std::span<Node* const> children);

class Lines {
public:
    Lines(const Node& block, std::span<Node* const> children, const Room& room, float width);

    float longest() const { return longest_line(pieces, 0, width); }
    float place(Point corner);  // gives the height

private:
    struct Piece : LinePiece {
        Node* box = nullptr;   // which is not broken
        std::size_t word = 0;  // else of its text
        Extent extent = {};
        Point pen = {};
        float wider_blanks = 0;
        bool is_shown = false;  // blanks at a line's end are not
    };
    struct Part {
        Node* node;
        std::size_t first, end;
    };

    void add(Node& node);
    void add_words(Node& text);
    void add_inline_box(Node& node);
    void add_whole_box(Node& node);
    void add_piece(LinePiece::Kind kind, float piece_width) { pieces.push_back({{kind, piece_width}}); }
    bool is_after_gap() const;
    void measure(Piece& piece) const;
    void place_part(const Part& part);

    const Node& block;
    const std::span<Node* const> children;
    const Room room;
    const float width;
    std::vector<Piece> pieces;
    std::vector<Part> parts;  // the outermost first
};

}
