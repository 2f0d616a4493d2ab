#include "ui/layout/text/text.h"

#include "ui/layout/boxes/node.h"
#include "ui/layout/painting/canvas.h"
#include "ui/layout/stage.h"

#include <glib.h>

namespace zarnui {

void Text::restyle(const Node& node, Stage& stage)
{
    looks.clear();
    const auto add_look = [&](const ComputedStyle& style) {
        const float size = style.number(Property::FontSize);
        looks.push_back({&stage.fonts.font(style), size, style.length(Property::LetterSpacing).of(size),
                         stage.fonts.extent(size).in_line(style.line_height()), style.color(Property::Color),
                         style.keyword<TextTransform>(Property::TextTransform)});
    };
    add_look(node.style);
    std::vector<std::pair<Subject, ComputedStyle>> spans(markup.spans.size() - 1, {{}, node.style});
    for (std::size_t i = 0; i < spans.size(); ++i) {
        const auto& [tag, class_name, parent, attributes] = markup.spans[i + 1];
        spans[i].first = {tag, class_name, false, false, parent ? &spans[parent - 1].first : &node.subject};
        spans[i].second = stage.style_of(spans[i].first, parent ? spans[parent - 1].second : node.style);
        add_look(spans[i].second);
    }

    const auto mode = node.style.keyword<WhiteSpace>(Property::WhiteSpace);
    wraps = mode != WhiteSpace::Pre && mode != WhiteSpace::Nowrap;
    breaks_words = wraps && node.style.keyword<OverflowWrap>(Property::OverflowWrap) == OverflowWrap::Anywhere;
    align = node.style.keyword<TextAlign>(Property::TextAlign);
    leads_with_blank = false;
    words.clear();
    glyphs.clear();
    width_of_lines.reset();
    for (const Markup::Piece& piece : markup.pieces) add_piece(stage.fonts, piece, mode);
}

static bool ends_word(char32_t letter) { return letter <= ' ' || letter == line_break || letter == paragraph_break; }

void Text::add_piece(Fonts& fonts, const Markup::Piece& piece, WhiteSpace mode)
{
    const bool keeps_blanks = mode == WhiteSpace::Pre || mode == WhiteSpace::PreWrap;
    const bool keeps_lines = keeps_blanks || mode == WhiteSpace::PreLine;
    for (auto next = piece.letters.begin(); next != piece.letters.end();) {
        if (!ends_word(*next)) {
            const auto end = std::find_if(next, piece.letters.end(), ends_word);
            add_word(fonts, Word::Letters, piece.span, {std::exchange(next, end), end});
            continue;
        }
        const char32_t letter = *next++;
        if (letter == line_break || (letter == '\n' && keeps_lines) || (letter == paragraph_break && !is_at_line_start()))
            add_word(fonts, Word::Break, piece.span, {});
        else if (letter != paragraph_break && (keeps_blanks || words.empty() || words.back().kind == Word::Letters)) {
            leads_with_blank |= words.empty() && !keeps_blanks;
            add_word(fonts, Word::Blank, piece.span, U" ");
        }
    }
}

static float advance(const Glyph& glyph, float size, float spacing)
{
    return glyph.advance > 0 ? glyph.advance * size + spacing : 0;
}

// A letter may become two.
static std::u32string converted(std::u32string_view letters, gchar* (*convert)(const gchar*, gssize))
{
    const std::unique_ptr<gchar, decltype(&g_free)> text(convert(to_utf8(letters).c_str(), -1), g_free);
    return from_utf8(text.get());
}

void Text::add_word(Fonts& fonts, Word::Kind kind, std::size_t look_index, std::u32string letters)
{
    const Look& look = looks[look_index];
    const bool begins_word = words.empty() || words.back().kind != Word::Letters;
    if (look.transform == TextTransform::Uppercase) letters = converted(letters, g_utf8_strup);
    if (look.transform == TextTransform::Lowercase) letters = converted(letters, g_utf8_strdown);
    if (look.transform == TextTransform::Capitalize && begins_word && !letters.empty())
        letters[0] = g_unichar_totitle(letters[0]);
    const std::vector<Glyph>& shaped = fonts.shape(*look.font, letters);
    Word word{{kind, 0}, look_index, glyphs.size(), glyphs.size() + shaped.size()};
    for (const Glyph& glyph : shaped) word.width += advance(glyph, look.size, look.spacing);
    glyphs.insert(glyphs.end(), shaped.begin(), shaped.end());
    words.push_back(word);
}

constexpr float unlimited = std::numeric_limits<float>::infinity();

float Text::longest(float width) const { return longest_line(words, leads_with_blank, width); }
float Text::widest() const { return longest(unlimited); }
float Text::narrowest() const { return breaks_words ? 0 : longest(wraps ? 0 : unlimited); }

// What is longer than a line gets blanks without a width where lines end.
void Text::break_long_words(float width)
{
    broken.clear();
    for (const Word& word : words) {
        if (word.kind != Word::Letters || word.width <= width + line_rounding) {
            broken.push_back(word);
            continue;
        }
        float pen = 0;
        for (std::size_t i = word.first_glyph; i < word.end_glyph; ++i) {
            const float step = advance(glyphs[i], looks[word.look].size, looks[word.look].spacing);
            if (pen > 0 && pen + step > width + line_rounding) {
                broken.push_back({{Word::Blank, 0}, word.look, i, i});
                pen = 0;
            }
            broken.push_back({{Word::Letters, step}, word.look, i, i + 1});
            pen += step;
        }
    }
}

const std::vector<Text::Word>& Text::words_within(float width)
{
    if (!breaks_words) return words;
    break_long_words(width);
    return broken;
}

float Text::fit(float width)
{
    if (std::exchange(width_of_lines, width) == width) return height;
    const std::vector<Word>& fitted = words_within(width);
    lines.clear();
    height = 0;
    for (std::size_t next = leads_with_blank; next < fitted.size();) {
        const LineBreak line = take_line(fitted, next, wraps ? width : unlimited);
        Extent extent = looks[0].extent;
        for (std::size_t i = line.first; i < line.end; ++i) extent.include(looks[fitted[i].look].extent);
        const auto [before, per_blank] = align_line(fitted, line, width, align);
        lines.push_back({line.first, line.end, line.width, {before, height + extent.above}, per_blank});
        height += extent.height();
    }
    return height;
}

void Text::place(std::vector<Line> placed, float width)
{
    lines = std::move(placed);
    width_of_lines = width;
    shares_lines = true;
}

void Text::forget_shared_lines()
{
    if (std::exchange(shares_lines, false)) width_of_lines.reset();
}

std::optional<float> Text::baseline(float, bool last) const
{
    if (lines.empty()) return {};
    return (last ? lines.back() : lines.front()).pen.y;
}

std::size_t Text::span_at(Point point) const
{
    for (const Line& line : lines) {
        float left = line.pen.x;
        for (std::size_t i = line.first_word; i < line.end_word; ++i) {
            const Word& word = shown_words()[i];
            const Extent& reach = extent(word);
            const float width = word.width + (word.is_gap() ? line.wider_blanks : 0);
            if (Rect{{left, line.pen.y - reach.above}, {width, reach.height()}}.contains(point)) return word.look;
            left += width;
        }
    }
    return 0;
}

std::optional<std::string> Text::find_attribute(std::string_view name, Point point) const
{
    for (std::size_t span = span_at(point); span != 0; span = markup.spans[span].parent)
        if (const auto found = markup.spans[span].attributes.find(name); found != markup.spans[span].attributes.end())
            return found->second;
    return {};
}

void Text::paint(const Node&, Stage&, Canvas& canvas, const Rect& area)
{
    fit(area.size.x);
    const float reach = std::ranges::max(looks, {}, &Look::size).size * 2;
    for (const Line& line : lines) {
        const Point pen = area.start + line.pen;
        const float width = line.wider_blanks > 0 ? area.size.x : line.width;
        const Rect inked = canvas.matrix.bounds({pen - Point{reach, reach}, {width + 2 * reach, 2 * reach}});
        if (!inked.within(canvas.clip).is_empty()) paint_line(canvas, line, pen);
    }
}

void Text::paint_line(Canvas& canvas, const Line& line, Point pen) const
{
    for (const Word& word : std::span(shown_words()).subspan(line.first_word, line.end_word - line.first_word)) {
        const Look& look = looks[word.look];
        for (std::size_t i = word.first_glyph; i < word.end_glyph; ++i) {
            if (word.kind == Word::Letters) canvas.letter(*look.font, glyphs[i], look.size, pen, look.color);
            pen.x += advance(glyphs[i], look.size, look.spacing);
        }
        if (word.is_gap()) pen.x += line.wider_blanks;
    }
}

}
