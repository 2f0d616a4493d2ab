/*
 * Turns style sheet text into rules, and finds the properties those rules give to a subject. add
 * removes comments, reads each block into one Properties through declare, and hands it to add_rule
 * once per selector. Rules stay sorted by specificity, so match can lay them over each other from
 * weakest to strongest. The table of names serves both ways: declare reads with it, and describe
 * uses it to write properties back as text. Unknown names, unreadable values and selectors with
 * unknown states are dropped without a report.
 */
#include "ui/layout/boxes/style_sheet.h"

#include <charconv>

namespace zarnui {

using P = Property;

namespace {

// A name stands for one property, or for several in a row. Keywords are in the order of their numbers.
struct Name {
    std::string_view name;
    Property first;
    // Also the largest number of words a declaration of this name may have.
    int count = 1;
    // Empty for lengths, font weights and colors. Otherwise the position of a word becomes the
    // stored number, so a new word has to go where its enumeration has it.
    std::string_view keywords = {};
};

constexpr std::string_view displays = "none block inline inline-block flow-root flex inline-flex table inline-table table-row "
                                      "table-row-group table-column table-column-group table-cell";
constexpr std::string_view overflows = "visible hidden auto scroll", none_or_auto = "none auto";

// clang-format off
constexpr Name names[] = {
    {"left", P::Left}, {"top", P::Top}, {"right", P::Right}, {"bottom", P::Bottom},
    {"width", P::Width}, {"min-width", P::MinWidth}, {"max-width", P::MaxWidth},
    {"height", P::Height}, {"min-height", P::MinHeight}, {"max-height", P::MaxHeight},
    {"padding", P::PaddingLeft, 4}, {"padding-left", P::PaddingLeft}, {"padding-top", P::PaddingTop},
    {"padding-right", P::PaddingRight}, {"padding-bottom", P::PaddingBottom},
    {"margin", P::MarginLeft, 4}, {"margin-left", P::MarginLeft}, {"margin-top", P::MarginTop},
    {"margin-right", P::MarginRight}, {"margin-bottom", P::MarginBottom},
    {"border-width", P::BorderLeftWidth, 4}, {"border-color", P::BorderLeftColor, 4}, {"border-radius", P::TopLeftRadius, 4},
    {"gap", P::ColumnGap, 2}, {"column-gap", P::ColumnGap}, {"row-gap", P::RowGap},
    {"flex-grow", P::FlexGrow}, {"flex-shrink", P::FlexShrink}, {"flex-basis", P::FlexBasis}, {"opacity", P::Opacity},
    {"font-size", P::FontSize}, {"letter-spacing", P::LetterSpacing}, {"line-height", P::LineHeight},
    {"font-weight", P::FontWeight},
    {"background", P::BackgroundColor}, {"background-color", P::BackgroundColor},
    {"color", P::Color}, {"image-color", P::ImageColor},
    {"position", P::Position, 1, "absolute relative static"},
    {"display", P::Display, 1, displays},
    {"overflow", P::OverflowX, 2, overflows}, {"overflow-x", P::OverflowX, 1, overflows}, {"overflow-y", P::OverflowY, 1, overflows},
    {"flex-direction", P::FlexDirection, 1, "row column row-reverse column-reverse"},
    {"justify-content", P::JustifyContent, 1, "flex-start flex-end center space-between space-around space-evenly"},
    {"align-items", P::AlignItems, 1, "flex-start flex-end center baseline stretch"},
    {"visibility", P::Visibility, 1, "visible hidden"},
    {"drag", P::Drag, 1, "none drag drag-drop block clone"},
    {"tab-index", P::TabIndex, 1, none_or_auto}, {"focus", P::Focus, 1, none_or_auto},
    {"pointer-events", P::PointerEvents, 1, none_or_auto},
    {"cursor", P::Cursor, 1, "auto pointer"},
    {"font-style", P::FontStyle, 1, "normal italic"},
    {"text-align", P::TextAlign, 1, "left right center justify"},
    {"white-space", P::WhiteSpace, 1, "normal pre nowrap pre-wrap pre-line"},
    {"overflow-wrap", P::OverflowWrap, 1, "normal anywhere"},
    {"text-transform", P::TextTransform, 1, "none capitalize uppercase lowercase"},
    {"nav-up", P::NavUp, 1, none_or_auto}, {"nav-right", P::NavRight, 1, none_or_auto},
    {"nav-down", P::NavDown, 1, none_or_auto}, {"nav-left", P::NavLeft, 1, none_or_auto},
};
// clang-format on

constexpr std::string_view blanks = " \t\r\n";

// Takes what comes before the next mark, and the mark.
std::string_view take_until(std::string_view& text, std::string_view marks)
{
    // Any single character of marks ends the part. Without one, the whole text is taken and
    // nothing is left, which ends the callers' loops.
    const std::string_view taken = text.substr(0, text.find_first_of(marks));
    text.remove_prefix(std::min(taken.size() + 1, text.size()));
    return taken;
}

std::vector<std::string_view> split(std::string_view text, std::string_view marks = blanks)
{
    std::vector<std::string_view> parts;
    // Empty parts are skipped, so several blanks in a row, or a semicolon before the closing
    // brace, add nothing. The parts point into the given text and must not outlive it.
    while (!text.empty())
        if (const std::string_view part = take_until(text, marks); !part.empty()) parts.push_back(part);
    return parts;
}

std::string without_comments(std::string text)
{
    // The search goes on from the same place, since erasing moves the following text there. An
    // unclosed comment removes everything to the end.
    for (std::size_t start = 0; (start = text.find("/*", start)) != text.npos;) {
        const std::size_t end = text.find("*/", start + 2);
        text.erase(start, end == text.npos ? end : end + 2 - start);
    }
    return text;
}

// In the order of Unit, with a plain number last, because read_length turns the position into the
// unit and to_text goes the other way. Auto has no entry and is handled before.
constexpr std::string_view units[] = {"px", "dp", "%", ""};

std::optional<Value> read_length(std::string_view word)
{
    if (word == "auto" || word == "none") return automatic;
    float number = 0;
    const auto [rest, error] = std::from_chars(word.begin(), word.end(), number);
    // What follows the number must be exactly a unit: "12px" leaves "px", "1.5" leaves the empty
    // one for a plain number, and "12pt" is refused. A bare "px" would be found here too, so the
    // error has to be checked as well.
    const auto* const unit = std::ranges::find(units, std::string_view(rest, word.end()));
    if (error != std::errc{} || unit == std::end(units)) return {};
    return Length{number, Unit(unit - units)};
}

std::optional<Value> read_weight(std::string_view word)
{
    const std::string_view digits = word == "normal" ? "400" : word == "bold" ? "700" : word;
    Keyword weight = 0;
    // A number too large for a Keyword, such as 70000, gives nothing.
    if (std::from_chars(digits.begin(), digits.end(), weight).ec != std::errc{}) return {};
    return weight;
}

std::optional<Value> read_hex_color(std::string_view word)
{
    constexpr std::string_view opaque = "#rrggbb", with_alpha = "#rrggbbaa";
    // Looks at the first character unasked, so the word must not be empty; split never returns
    // such parts.
    if (word[0] != '#' || (word.size() != opaque.size() && word.size() != with_alpha.size())) return {};
    uint32_t bits = 0;
    if (std::from_chars(word.begin() + 1, word.end(), bits, 16).ptr != word.end()) return {};
    // Without alpha, the digits move up and full opacity fills the end: "#ff8000" becomes
    // ff8000ff.
    if (word.size() == opaque.size()) bits = bits << 8 | 0xFF;
    return Color{uint8_t(bits >> 24), uint8_t(bits >> 16), uint8_t(bits >> 8), uint8_t(bits)};
}

// Which of one to four values a property gets. They are written clockwise from the top, or from the top left.
std::size_t value_for(const Name& name, int index, std::size_t values)
{
    // Rows are for one to four written values, columns for top, right, bottom and left. With two
    // values, bottom repeats top and left repeats right.
    constexpr std::size_t clockwise[4][4] = {{0, 0, 0, 0}, {0, 1, 0, 1}, {0, 1, 2, 1}, {0, 1, 2, 3}};
    // Most groups are stored from the left, one step before the top, so left looks up column 3 and
    // top column 0. "padding: 1px 2px" thus gives 1 to the top and 2 to the left. By the same
    // shift, the first value of "gap" goes to the rows and the second to the columns. Corners and
    // overflow are stored in the order they are written.
    const bool begins_left = name.first != P::TopLeftRadius && name.first != P::OverflowX;
    return clockwise[values - 1][begins_left ? (index + 3) % 4 : index];
}

}

std::optional<Value> StyleSheet::read_value(Property property, std::string_view keywords, std::string_view word) const
{
    if (property < P::Position) return read_length(word);
    if (property == P::FontWeight) return read_weight(word);
    // Lengths and weights are done by now, so a name without keywords takes a color.
    if (keywords.empty()) {
        const auto named = color_names.find(word);
        return named != color_names.end() ? named->second : read_hex_color(word);
    }
    const std::vector<std::string_view> choices = split(keywords);
    const auto choice = std::ranges::find(choices, word);
    if (choice == choices.end()) return {};
    return Keyword(choice - choices.begin());
}

void StyleSheet::declare(Properties& properties, std::string_view name, const std::vector<std::string_view>& words) const
{
    if (words.empty()) return;
    if (name == "border") {
        // Each word finds its own part, in whatever order: what reads as a length is the width,
        // the rest is tried as a color. "none" reads as auto, which ends up as no border.
        for (const std::string_view word : words)
            declare(properties, read_length(word) ? "border-width" : "border-color", {word});
    } else if (name == "flex") {
        // "flex: 1" means grow 1, shrink 1 and a basis of 0%, so the content's size does not count
        // in the basis.
        declare(properties, "flex-grow", {words[0]});
        declare(properties, "flex-shrink", {words.size() > 1 ? words[1] : "1"});
        declare(properties, "flex-basis", {words.size() > 2 ? words[2] : "0%"});
    }
    const Name* const known = std::ranges::find(names, name, &Name::name);
    // "border" and "flex" are not in the table and end here once their parts are declared. The
    // limit on words also keeps value_for within its rows and columns.
    if (known == std::end(names) || words.size() > std::size_t(known->count)) return;
    // Each property is read on its own: a word that cannot be read leaves its properties as they
    // were, while the others are still set.
    for (int index = 0; index < known->count; ++index)
        if (const auto value = read_value(known->first, known->keywords, words[value_for(*known, index, words.size())]))
            properties.set(known->first + index, *value);
}

void StyleSheet::add_rule(std::string_view selectors, const Properties& properties)
{
    // A tag weighs 1, a class or a state 100: "button.big:hover" comes to 201, and "panel button"
    // to 2.
    constexpr int class_weight = 100;
    Rule rule{{}, 0, properties};
    for (std::string_view word : split(selectors)) {
        Selector selector;
        std::string_view kind = take_until(word, ":");
        selector.tag = take_until(kind, ".");
        selector.class_name = kind;
        // A star fits everything, as an empty tag does, and adds no weight.
        if (selector.tag == "*") selector.tag.clear();
        rule.specificity += !selector.tag.empty() + class_weight * !kind.empty();
        for (; !word.empty(); rule.specificity += class_weight) {
            constexpr std::string_view not_active = "not(:active)";
            // This state contains a colon itself, so it is tried before cutting at the next one.
            // An unknown state leaves the function, and the whole selector gets no rule.
            const std::string_view state = word.starts_with(not_active) ? not_active : word.substr(0, word.find(':'));
            word.remove_prefix(std::min(state.size() + 1, word.size()));
            if (state == "hover") selector.hovered = true;
            else if (state == "active") selector.active = true;
            else if (state == not_active) selector.inactive = true;
            else return;
        }
        rule.path.push_back(selector);
    }
    // Goes behind rules of equal specificity, so that of two equals the one added later wins in
    // match.
    if (!rule.path.empty()) rules.insert(std::ranges::upper_bound(rules, rule.specificity, {}, &Rule::specificity), rule);
}

void StyleSheet::add(std::string_view text)
{
    // All the views below point into this copy, so it has to last as long as the loop.
    const std::string plain = without_comments(std::string(text));
    for (std::string_view rest = plain; !rest.empty();) {
        const std::string_view selectors = take_until(rest, "{");
        Properties properties;
        // Taking the name moves the declaration past its colon, so the split that follows sees
        // just the values. A missing closing brace makes the block run to the end of the text.
        for (std::string_view declaration : split(take_until(rest, "}"), ";"))
            if (const auto name = split(take_until(declaration, ":")); name.size() == 1)
                declare(properties, name[0], split(declaration));
        for (const std::string_view selector : split(selectors, ",")) add_rule(selector, properties);
    }
}

bool StyleSheet::Selector::matches(const Subject& subject) const
{
    // What a selector leaves out fits every subject. Hovering is only ever asked for, while active
    // can be asked for or ruled out.
    return (tag.empty() || tag == subject.tag) && (class_name.empty() || class_name == subject.class_name) &&
           (!hovered || subject.hovered) && (subject.active ? !inactive : !active);
}

bool StyleSheet::Rule::matches(const Subject& subject) const
{
    // The last selector has to fit the subject itself. There always is one, as add_rule keeps no
    // empty path.
    if (!path.back().matches(subject)) return false;
    auto wanted = path.rbegin() + 1;
    // The others must fit ancestors in order, with any number of levels between them. Taking the
    // nearest fit each time is enough, since it leaves the most ancestors for the remaining
    // selectors.
    for (const Subject* above = subject.parent; above && wanted != path.rend(); above = above->parent)
        if (wanted->matches(*above)) ++wanted;
    return wanted == path.rend();
}

Properties StyleSheet::match(const Subject& subject) const
{
    Properties properties;
    // Weakest first, so a property set by several rules keeps the value of the strongest.
    for (const Rule& rule : rules)
        if (rule.matches(subject)) properties.set_all(rule.properties);
    return properties;
}

static std::string to_text(const Value& value, std::string_view keywords)
{
    char text[64] = "";
    if (const auto* const length = std::get_if<Length>(&value)) {
        if (length->is_auto()) return "auto";
        std::snprintf(text, sizeof text, "%.4g%s", length->value, units[std::size_t(length->unit)].data());
    } else if (const auto* const color = std::get_if<Color>(&value)) {
        std::snprintf(text, sizeof text, "#%02x%02x%02x%02x", color->r, color->g, color->b, color->a);
    } else if (const auto* const keyword = std::get_if<Keyword>(&value)) {
        const std::vector<std::string_view> choices = split(keywords);
        // A font weight has no list of words and is written as its number, such as 400.
        return *keyword < choices.size() ? std::string(choices[*keyword]) : std::to_string(*keyword);
    } else if (const auto* const name = std::get_if<std::string>(&value)) {
        return *name;
    }
    return text;
}

static std::string to_text(const Transform& steps)
{
    constexpr const char* names[] = {"translate", "scale", "rotate"};
    std::string text;
    for (const TransformStep& step : steps) {
        // "translate(10px, 5px)" shows both amounts; a rotation shows only x, where its degrees
        // are.
        const std::string x = to_text(Length{step.amount.x, step.unit}, {}), y = to_text(Length{step.amount.y, step.unit}, {});
        text += std::string(names[step.kind]) + "(" + x + (step.kind == TransformStep::Rotate ? "" : ", " + y) + ") ";
    }
    return text;
}

std::vector<std::string> describe(const Properties& properties)
{
    constexpr int no_rank = 100;
    std::vector<std::string> lines;
    for (const auto& [property, value] : properties) {
        const auto rank = [&](const Name& name) {
            const int index = int(property) - int(name.first);
            bool is_equal = true;
            for (int i = 0; i < name.count; ++i) {
                const Value* const other = properties.find(name.first + i);
                is_equal &= other && *other == value;
            }
            // Prefers the widest name whose properties all share this value: four equal paddings
            // rank "padding" at 4 over "padding-left" at 1. If they differ, "padding" drops to -4
            // and the single name wins. A border side has no name of its own, so "border-width" at
            // -4 still beats names that do not cover it at all.
            return index < 0 || index >= name.count ? -no_rank : is_equal ? name.count : -name.count;
        };
        // The first of equals is taken, so a background is called "background". No name covers a
        // transform, which is why its line below does without one.
        const Name* const best = std::ranges::max_element(names, {}, rank);
        const auto* const transform = std::get_if<Transform>(&value);
        const std::string line =
            transform ? "transform: " + to_text(*transform) : std::string(best->name) + ": " + to_text(value, best->keywords);
        // Four equal paddings give the same line four times in a row, since the list is sorted;
        // one is kept.
        if (lines.empty() || lines.back() != line) lines.push_back(line);
    }
    return lines;
}

}
