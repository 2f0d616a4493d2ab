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
        const float size = style.number(Property::FontSize), height = style.line_height();
        const float above = stage.fonts.baseline(size, height);
        looks.push_back({&stage.fonts.font(style), size, style.length(Property::LetterSpacing).of(size), above, height - above,
                         style.color(Property::Color), style.keyword<TextTransform>(Property::TextTransform)});
    };
    add_look(node.style);
    std::vector<std::pair<Subject, ComputedStyle>> spans(markup.spans.size() - 1, {{}, node.style});
    for (std::size_t i = 0; i < spans.size(); ++i) {
        const auto& [tag, class_name, parent] = markup.spans[i + 1];
        spans[i].first = {tag, class_name, false, false, parent ? &spans[parent - 1].first : &node.subject};
        spans[i].second = stage.style_of(spans[i].first, parent ? spans[parent - 1].second : node.style);
        add_look(spans[i].second);
    }

    const auto mode = node.style.keyword<WhiteSpace>(Property::WhiteSpace);
    wraps = mode != WhiteSpace::Pre && mode != WhiteSpace::Nowrap;
    breaks_words = wraps && node.style.keyword<OverflowWrap>(Property::OverflowWrap) == OverflowWrap::Anywhere;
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
        else if (letter != paragraph_break && (keeps_blanks || (!is_at_line_start() && words.back().kind != Word::Blank)))
            add_word(fonts, Word::Blank, piece.span, U" ");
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
    Word word{kind, look_index, glyphs.size(), glyphs.size() + shaped.size(), 0};
    for (const Glyph& glyph : shaped) word.width += advance(glyph, look.size, look.spacing);
    glyphs.insert(glyphs.end(), shaped.begin(), shaped.end());
    words.push_back(word);
}

constexpr float rounding = 0.02f;  // a text fits the box that was made for it

// Blanks at its end take no room. What has no blank in it stays together.
Text::Line Text::take_line(const std::vector<Word>& from, std::size_t& next, float width) const
{
    Line line{next, next, 0, 0, 0};
    float pen = 0;
    while (next < from.size()) {
        if (from[next].kind == Word::Break) {
            ++next;
            break;
        }
        if (from[next].kind == Word::Blank) {
            pen += from[next++].width;
            continue;
        }
        std::size_t end = next;
        for (; end < from.size() && from[end].kind == Word::Letters; ++end) pen += from[end].width;
        if (wraps && pen > width + rounding && line.end_word != line.first_word) break;
        line.end_word = next = end;
        line.width = pen;
    }
    return line;
}

float Text::longest_line(float width) const
{
    float longest = 0;
    for (std::size_t next = 0; next < words.size();) longest = std::max(longest, take_line(words, next, width).width);
    return longest;
}

float Text::widest() const { return longest_line(std::numeric_limits<float>::infinity()); }
float Text::narrowest() const { return breaks_words ? 0 : longest_line(0); }

// What is longer than a line gets blanks without a width where lines end.
void Text::break_long_words(float width)
{
    broken.clear();
    for (const Word& word : words) {
        if (word.kind != Word::Letters || word.width <= width + rounding) {
            broken.push_back(word);
            continue;
        }
        float pen = 0;
        for (std::size_t i = word.first_glyph; i < word.end_glyph; ++i) {
            const float step = advance(glyphs[i], looks[word.look].size, looks[word.look].spacing);
            if (pen > 0 && pen + step > width + rounding) {
                broken.push_back({Word::Blank, word.look, i, i, 0});
                pen = 0;
            }
            broken.push_back({Word::Letters, word.look, i, i + 1, step});
            pen += step;
        }
    }
}

float Text::fit(float width)
{
    if (std::exchange(width_of_lines, width) != width) {
        if (breaks_words) break_long_words(width);
        lines.clear();
        for (std::size_t next = 0; next < fitted().size();) {
            Line line = take_line(fitted(), next, width);
            float above = looks[0].above, below = looks[0].below;
            for (std::size_t i = line.first_word; i < line.end_word; ++i) {
                above = std::max(above, looks[fitted()[i].look].above);
                below = std::max(below, looks[fitted()[i].look].below);
            }
            line.baseline = (lines.empty() ? 0 : lines.back().bottom) + above;
            line.bottom = line.baseline + below;
            lines.push_back(line);
        }
    }
    return lines.empty() ? 0 : lines.back().bottom;
}

void Text::paint(const Node& node, Stage&, Canvas& canvas, const Rect& area)
{
    fit(area.size.x);
    const auto align = node.style.keyword<TextAlign>(Property::TextAlign);
    const float share_before = align == TextAlign::Right ? 1 : align == TextAlign::Center ? 0.5f : 0;
    const float reach = std::ranges::max(looks, {}, &Look::size).size * 2;
    for (const Line& line : lines) {
        const Point pen = area.start + Point{std::max(area.size.x - line.width, 0.f) * share_before, line.baseline};
        const Rect inked = canvas.matrix.bounds({pen - Point{reach, reach}, {line.width + 2 * reach, 2 * reach}});
        if (!inked.within(canvas.clip).is_empty()) paint_line(canvas, line, pen);
    }
}

void Text::paint_line(Canvas& canvas, const Line& line, Point pen) const
{
    for (const Word& word : std::span(fitted()).subspan(line.first_word, line.end_word - line.first_word)) {
        const Look& look = looks[word.look];
        for (std::size_t i = word.first_glyph; i < word.end_glyph; ++i) {
            if (word.kind == Word::Letters) canvas.letter(*look.font, glyphs[i], look.size, pen, look.color);
            pen.x += advance(glyphs[i], look.size, look.spacing);
        }
    }
}

}
