/*
 * Holds styles in two forms: a sorted list of what was declared, and a full table with a value for
 * each property before Transform, split into three arrays by kind of value. A child's table starts
 * from below(parent), then apply lays a declared list over it through the private set, which turns
 * dp into pixels. The order of the Property enumeration carries this: comparing indices picks the
 * array and also decides moves_boxes.
 */
#include "ui/layout/boxes/properties.h"

namespace zarnui {

using P = Property;

bool Properties::set(Property property, const Value& value)
{
    // Finds the entry itself or the place to insert before, which keeps the list sorted with one
    // entry per property. With Left and Width stored, Top stops at Width and goes in front of it.
    const auto place = std::ranges::find_if(values, [&](const auto& entry) { return entry.first >= property; });
    if (place == values.end() || place->first != property) values.emplace(place, property, value);
    else if (place->second != value) place->second = value;
    else return false;
    return true;
}

void Properties::set_all(const Properties& others)
{
    for (const auto& [property, value] : others) set(property, value);
}

bool Properties::clear(Property property)
{
    return std::erase_if(values, [&](const auto& entry) { return entry.first == property; }) > 0;
}

const Value* Properties::find(Property property) const
{
    for (const auto& entry : values)
        if (entry.first == property) return &entry.second;
    return nullptr;
}

ComputedStyle::ComputedStyle()
{
    constexpr Color white{255, 255, 255, 255};
    for (const P property :
         {P::Left, P::Top, P::Right, P::Bottom, P::Width, P::Height, P::MaxWidth, P::MaxHeight, P::FlexBasis})
        set(property, automatic, 1);
    const std::pair<P, Value> first_values[] = {
        {P::FlexShrink, Length{1}},
        {P::Opacity, Length{1}},
        {P::FontSize, Length{16, Unit::Px}},
        {P::LineHeight, Length{1.2f}},
        {P::Position, Keyword(Position::Static)},
        {P::Display, Keyword(Display::Block)},
        {P::AlignItems, Keyword(AlignItems::Stretch)},
        {P::PointerEvents, Keyword(PointerEvents::Auto)},
        {P::FontWeight, Keyword(400)},
        {P::ImageColor, white},
        {P::Color, white},
    };
    for (const auto& [property, value] : first_values) set(property, value, 1);
}

ComputedStyle ComputedStyle::below(const ComputedStyle& parent)
{
    static const ComputedStyle plain;
    ComputedStyle style = plain;
    // The font size is copied in pixels, so a parent's 150% is not applied again to the child. A
    // line height of 1.2 stays a factor and follows the child's own font size.
    for (const P inherited : {P::FontSize, P::LetterSpacing, P::LineHeight, P::Cursor, P::PointerEvents, P::FontStyle,
                              P::FontWeight, P::TextAlign, P::WhiteSpace, P::OverflowWrap, P::TextTransform, P::Color})
        style.copy(inherited, parent);
    return style;
}

// A percent font size builds on the one already in the table, so applying 150% twice to 16 gives
// 36, not 24.
void ComputedStyle::apply(const Properties& properties, float dp)
{
    for (const auto& [property, value] : properties) set(property, value, dp);
}

void ComputedStyle::copy(Property property, const ComputedStyle& from)
{
    const auto index = std::size_t(property);
    if (index < first_keyword) lengths[index] = from.lengths[index];
    else if (index < first_color) keywords[index - first_keyword] = from.keywords[index - first_keyword];
    else colors[index - first_color] = from.colors[index - first_color];
}

// Mods can pass any bits as a number.
float tamed(float number)
{
    constexpr float largest = 1e6;
    // Clamping alone would let NaN through.
    return std::isnan(number) ? 0 : std::clamp(number, -largest, largest);
}

void ComputedStyle::set(Property property, const Value& value, float dp)
{
    constexpr float largest_font = 512;
    const auto index = std::size_t(property);
    // The color case below checks no upper bound, so without this a color given for Transform
    // would be written past the array.
    if (property >= P::Transform) return;
    if (const auto* color = std::get_if<Color>(&value); color && index >= first_color) {
        colors[index - first_color] = *color;
    } else if (const auto* keyword = std::get_if<Keyword>(&value); keyword && index >= first_keyword && index < first_color) {
        keywords[index - first_keyword] = *keyword;
    } else if (const auto* given = std::get_if<Length>(&value); given && index < first_keyword) {
        Length length{tamed(given->value), given->unit};
        // 10 dp at 1.5 pixels each become 15. This comes before the font size, which labels
        // whatever number it gets as pixels.
        if (length.unit == Unit::Dp) length = {length.value * dp, Unit::Px};
        if (property == P::FontSize) length = {std::clamp(length.of(number(P::FontSize)), 0.f, largest_font), Unit::Px};
        lengths[index] = length;
    }
}

float ComputedStyle::line_height() const
{
    const Length height = length(P::LineHeight);
    const float size = number(P::FontSize);
    // A plain 1.2 at font size 16 gives 19.2, as 120% does.
    return std::max(height.unit == Unit::None ? height.value * size : height.of(size), 0.f);
}

bool moves_boxes(Property property)
{
    const bool rounds = property >= P::TopLeftRadius && property <= P::BottomLeftRadius;
    const bool is_for_input = property >= P::Visibility && property <= P::PointerEvents;
    return property < P::BackgroundColor && property != P::Opacity && !rounds && !is_for_input;
}

}
