#include "ui/elements/style.h"

#include "ui/elements/element.h"

namespace zarnui {

void Style::set_each(std::initializer_list<Property> properties, const Value& value)
{
    for (const Property property : properties) set_property(property, value);
}

static Length length(float value, Unit unit) { return {value, std::min(unit, Unit::None)}; }

constexpr std::optional<Keyword> first = 0, nothing = std::nullopt;

template <class T> static std::optional<Keyword> keyword(T value, T last, std::optional<Keyword> beyond)
{
    return value <= last ? Keyword(value) : beyond;
}

#define SET(value, ...)  \
    using enum Property; \
    set_each({__VA_ARGS__}, value);
#define LENGTH(name, ...) \
    void Style::set_##name(float value, Unit unit) { SET(length(value, unit), __VA_ARGS__) }
#define AUTO(name, ...) \
    void Style::set_##name() { SET(automatic, __VA_ARGS__) }
#define NUMBER(name, ...) \
    void Style::set_##name(float value) { SET(Length{value}, __VA_ARGS__) }
#define COLOR(name, ...) \
    void Style::set_##name(const Color& color) { SET(color, __VA_ARGS__) }
#define KEYWORD(name, Type, last, beyond, ...)                                                    \
    void Style::set_##name(Type value)                                                            \
    {                                                                                             \
        if (const auto chosen = keyword(value, Type::last, beyond)) { SET(*chosen, __VA_ARGS__) } \
    }
#include "ui/elements/style_setters.inc"

void Style::set_flex(float grow, float shrink)
{
    set_flex_grow(grow);
    set_flex_shrink(shrink);
    set_flex_basis_auto();
}

void Style::set_flex(float grow, float shrink, float basis, Unit unit)
{
    set_flex_grow(grow);
    set_flex_shrink(shrink);
    set_flex_basis(basis, unit);
}

void Style::set_font_weight(uint32_t weight) { set_property(Property::FontWeight, Keyword(weight)); }
void Style::set_focusable(bool focusable) { set_property(Property::Focus, Keyword(focusable)); }

void Style::set_typography(Typography preset)
{
    const TypographyPreset& type = get_typography(preset);
    set_font_size(type.font_size);
    set_letter_spacing(type.letter_spacing);
    set_line_height(type.line_height);
    set_font_weight(type.font_weight);
    set_font_style(type.font_style);
}

void Style::set_display(Display display)
{
    set_property(Property::Display, *keyword(display, Display::TableCell, Keyword(Display::Block)));
    if (display != Display::None) remembered_display = display;
}

Display Style::get_display() const
{
    const Keyword* const display = own_properties.find<Keyword>(Property::Display);
    return display ? Display(*display) : Display::Block;
}

void Style::hide()
{
    if (get_display() != Display::None) remembered_display = get_display();
    set_display(Display::None);
}

void Style::set_transform_step(const TransformStep& step)
{
    const Transform* const current = own_properties.find<Transform>(Property::Transform);
    Transform steps = current ? *current : Transform{};
    const auto same = std::ranges::find(steps, step.kind, &TransformStep::kind);
    if (same != steps.end()) *same = step;
    else steps.push_back(step);
    set_property(Property::Transform, steps);
}

void Style::translate(float x, float y, Unit unit) { set_transform_step({TransformStep::Translate, {x, y}, unit}); }
void Style::scale(float x, float y) { set_transform_step({TransformStep::Scale, {x, y}}); }
void Style::rotate(float degrees) { set_transform_step({TransformStep::Rotate, {degrees, 0}}); }

void Style::set_nav_value(NavDirection direction, const Value& value)
{
    if (direction <= NavDirection::Left) set_property(Property::NavUp + int(direction), value);
}

void Style::set_nav_auto(NavDirection direction) { set_nav_value(direction, Keyword(true)); }
void Style::set_nav_none(NavDirection direction) { set_nav_value(direction, Keyword(false)); }
void Style::set_nav(NavDirection direction, Element* target) { set_nav_manual(direction, "#" + target->get_id()); }
void Style::set_nav_manual(NavDirection direction, const std::string& target) { set_nav_value(direction, target); }

}
