// A set of properties. On its own it only keeps them; an element shows its own, and those of the styles that it was given.
#pragma once

#include "ui/elements/handles.h"
#include "ui/elements/theme.h"

namespace zarnui {

class Element;

class Style {
public:
    explicit Style(ResourceId id = {}) : resource_id(id) {}
    virtual ~Style() = default;
    Style(const Style&) = delete;

    const ResourceId resource_id;  // none for a style that is a member of something

    virtual bool is_element() const { return false; }
    virtual void set_property(Property property, const Value& value) { own_properties.set(property, value); }
    virtual void clear_property(Property property) { own_properties.clear(property); }
    const Properties& properties() const { return own_properties; }

#define LENGTH(name, ...) void set_##name(float value, Unit unit = Unit::Dp);
#define AUTO(name, ...) void set_##name();
#define NUMBER(name, ...) void set_##name(float value);
#define COLOR(name, ...)                 \
    void set_##name(const Color& color); \
    void set_##name(ThemeColor color, int alpha = theme_alpha) { set_##name(get_theme_color(color, alpha)); }
#define KEYWORD(name, Type, ...) void set_##name(Type value);
#include "ui/elements/style_setters.inc"

    void set_flex(float grow, float shrink);
    void set_flex(float grow, float shrink, float basis, Unit unit = Unit::Dp);
    void set_font_weight(uint32_t weight);
    void set_typography(Typography preset);
    void set_tab_index_auto() { set_tab_index(TabIndex::Auto); }
    void set_tab_index_none() { set_tab_index(TabIndex::None); }
    void set_focusable(bool focusable);

    void set_display(Display display);
    Display get_display() const;
    void hide();
    void show() { set_display(remembered_display); }

    // Each replaces the step of its kind. Percent are of the box's own size; it is scaled and turned about its centre.
    void translate(float x, float y, Unit unit = Unit::Dp);
    void scale(float x, float y);
    void rotate(float degrees);

    // Where an arrow key leads from here: where the navigation containers say, nowhere, or to a target.
    void set_nav_auto(NavDirection direction);
    void set_nav_none(NavDirection direction);
    void set_nav(NavDirection direction, Element* target);
    void set_nav_manual(NavDirection direction, const std::string& target);  // "#" and its id

private:
    void set_each(std::initializer_list<Property> properties, const Value& value);
    void set_transform_step(const TransformStep& step);
    void set_nav_value(NavDirection direction, const Value& value);

    Properties own_properties;
    Display remembered_display = Display::Block;
};

}
