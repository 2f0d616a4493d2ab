// A text that is broken into lines at its blanks.
#pragma once

#include "ui/layout/boxes/content.h"
#include "ui/layout/text/fonts.h"
#include "ui/layout/text/markup.h"

namespace zarnui {

class Text : public Content {
public:
    explicit Text(std::string_view source) : source(source), markup(source) {}

    const std::string source;

    void restyle(const Node& node, Stage& stage) override;
    float widest() const override;
    float narrowest() const override;
    float fit(float width) override;
    void paint(const Node& node, Stage& stage, Canvas& canvas, const Rect& area) override;

private:
    struct Look {
        Font* font;
        float size, spacing;
        float above, below;  // the baseline
        Color color;
        TextTransform transform;
    };
    struct Word {
        enum Kind { Letters, Blank, Break } kind;
        std::size_t look;
        std::size_t first_glyph, end_glyph;
        float width;
    };
    struct Line {
        std::size_t first_word, end_word;
        float width, baseline, bottom;
    };

    void add_piece(Fonts& fonts, const Markup::Piece& piece, WhiteSpace mode);
    void add_word(Fonts& fonts, Word::Kind kind, std::size_t look, std::u32string letters);
    bool is_at_line_start() const { return words.empty() || words.back().kind == Word::Break; }
    const std::vector<Word>& fitted() const { return breaks_words ? broken : words; }
    Line take_line(const std::vector<Word>& from, std::size_t& next, float width) const;
    void break_long_words(float width);
    float longest_line(float width) const;
    void paint_line(Canvas& canvas, const Line& line, Point pen) const;

    const Markup markup;
    bool wraps = true, breaks_words = false;
    std::vector<Look> looks;  // one for each span
    std::vector<Word> words;
    std::vector<Word> broken;  // the same, but none is longer than a line; only for a text that breaks them
    std::vector<Glyph> glyphs;
    std::vector<Line> lines;
    std::optional<float> width_of_lines;
};

}
