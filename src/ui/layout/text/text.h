// A text that is broken into lines at its blanks.
#pragma once

#include "ui/layout/boxes/content.h"
#include "ui/layout/boxes/line_breaks.h"
#include "ui/layout/text/fonts.h"
#include "ui/layout/text/markup.h"

namespace zarnui {

class Text : public Content {
public:
    explicit Text(std::string_view source) : source(source), markup(source) {}

    const std::string source;

    void restyle(const Node& node, Stage& stage) override;
    void forget_shared_lines() override;
    float widest() const override;
    float narrowest() const override;
    float fit(float width) override;
    std::optional<float> baseline(float height, bool last) const override;
    void paint(const Node& node, Stage& stage, Canvas& canvas, const Rect& area) override;

    // Of the innermost tag around the letters at a point, or of the next that has it.
    std::optional<std::string> find_attribute(std::string_view name, Point point) const;

    struct Word : LinePiece {
        std::size_t look;
        std::size_t first_glyph, end_glyph;
    };
    struct Line {
        std::size_t first_word, end_word;
        float width;
        Point pen;  // on the baseline
        float wider_blanks;
    };

    // For a text that shares its lines with others.
    const std::vector<Word>& words_within(float width);  // in lines of that width
    const Extent& extent(const Word& word) const { return looks[word.look].extent; }
    bool can_wrap() const { return wraps; }
    bool skips_first_blank() const { return leads_with_blank; }  // where a line begins, or another blank stands before it
    void place(std::vector<Line> placed, float width);

private:
    struct Look {
        Font* font;
        float size, spacing;
        Extent extent;  // of its lines
        Color color;
        TextTransform transform;
    };

    void add_piece(Fonts& fonts, const Markup::Piece& piece, WhiteSpace mode);
    void add_word(Fonts& fonts, Word::Kind kind, std::size_t look, std::u32string letters);
    bool is_at_line_start() const { return words.size() <= leads_with_blank || words.back().kind == Word::Break; }
    void break_long_words(float width);
    float longest(float width) const;
    const std::vector<Word>& shown_words() const { return breaks_words ? broken : words; }
    std::size_t span_at(Point point) const;
    void paint_line(Canvas& canvas, const Line& line, Point pen) const;

    const Markup markup;
    bool wraps = true, breaks_words = false, leads_with_blank = false;
    TextAlign align = TextAlign::Left;
    std::vector<Look> looks;  // one for each span
    std::vector<Word> words;
    std::vector<Word> broken;  // the same, but none is longer than a line; only for a text that breaks them
    std::vector<Glyph> glyphs;
    std::vector<Line> lines;
    float height = 0;
    std::optional<float> width_of_lines;
    bool shares_lines = false;
};

}
