/*
 * Gives elements that can be pressed their behaviour and buttons their look. Pressable turns
 * events into style states and calls press for a click while it is enabled; Button adds the label,
 * sizes and colours and hands the press on to its callbacks. The styles for hover, focus and
 * disabled are registered once in the constructor, and events afterwards only switch their states.
 */
#include "ui/elements/button.h"

#include "ui/elements/focus_border.h"

namespace zarnui {

Pressable::Pressable(ResourceId id, Element* parent) : Element(id, parent, button_events, "button")
{
    enable_focus();
    set_cursor(Cursor::Pointer);
    set_display(Display::Flex);
    set_position(Position::Relative);
    set_align_items(AlignItems::Center);
    add_style(&hover_style, state::hover);
    add_style(&focus_style, state::focus);
    add_style(&disabled_style, state::disabled);
    add_style(&hover_disabled_style, state::hover | state::disabled);
}

void Pressable::process_event(const Event& event)
{
    if (event.type == EventType::Click && is_enabled()) press();
    if (event.type == EventType::Focus) set_style_enabled(state::focus, event.get<EventFocus>().active);
    // A button that is disabled under the pointer keeps its hover state until the next hover
    // event, and meanwhile both states are on, which is what hover_disabled_style is for.
    if (event.type == EventType::Hover) set_style_enabled(state::hover, event.get<EventHover>().active && is_enabled());
    if (event.type != EventType::Enable) return;
    set_style_enabled(state::disabled, !is_enabled());
    set_cursor(is_enabled() ? Cursor::Pointer : Cursor::None);
    set_focusable(is_enabled());
}

Button::Button(ResourceId id, Element* parent, std::string_view text, ButtonStyle style, int height) : Pressable(id, parent)
{
    constexpr float narrow_padding = 12, wide_padding = 24, borders = 2 * border_width;
    constexpr int half = 128;
    const float padding = (height == small || height == medium ? narrow_padding : wide_padding) - borders;
    set_justify_content(JustifyContent::Center);
    set_padding_left(padding);
    set_padding_right(padding);
    // The border is drawn around this height, so both its sides are taken off: with a border of 1,
    // a height of 40 leaves 38. Equal limits keep the layout from stretching or squeezing it.
    set_height(float(height) - borders);
    set_min_height(float(height) - borders);
    set_max_height(float(height) - borders);
    set_border_width(border_width);
    set_border_radius(border_radius_medium);

    create_child<FocusBorder>(true)->set_border_radius(border_radius_medium + 2 * borders);
    label = create_child<Label>(text, height == small    ? LabelStyle::Annotation
                                      : height == medium ? LabelStyle::Small
                                                         : LabelStyle::Normal);

    set_color(ThemeColor::Text);
    hover_style.set_color(ThemeColor::Text);
    focus_style.set_color(ThemeColor::Text);
    disabled_style.set_color(ThemeColor::TextDim, half);
    hover_disabled_style.set_color(ThemeColor::Text, half);
    // Comes last, because it also applies the text colours set above.
    set_style(style);
}

void Button::set_style(ButtonStyle style)
{
    struct Alphas {
        int border, background;
    };
    struct Look {
        ThemeColor color;
        Alphas rest = {204, 13}, lit = {255, 77};
    };
    // In the order of ButtonStyle, whose value is the index. A new style needs its entry here and
    // a new limit below.
    constexpr Look looks[] = {
        {ThemeColor::Primary}, {ThemeColor::Secondary}, {ThemeColor::Elevated, {204, 13}, {255, 26}}, {ThemeColor::Success},
        {ThemeColor::Warning}, {ThemeColor::Danger},    {ThemeColor::Elevated, {0, 0}, {26, 26}},
    };
    if (style > ButtonStyle::Flat) return;
    const Look& look = looks[std::size_t(style)];
    const auto color = [&](Style& colored, Alphas alphas, int divisor) {
        colored.set_border_color(look.color, alphas.border / divisor);
        colored.set_background_color(look.color, alphas.background / divisor);
    };
    // Whole numbers: at rest 204 and 13 become 51 and 3.
    constexpr int disabled_divisor = 4;
    color(*this, look.rest, 1);
    color(hover_style, look.lit, 1);
    color(focus_style, look.lit, 1);
    color(disabled_style, look.rest, disabled_divisor);
    color(hover_disabled_style, look.lit, disabled_divisor);
    apply_all_styles();
}

// A callback may add further ones.
void Button::press()
{
    // Runs over a copy, as adding to the vector itself could move its elements during the loop. A
    // callback added now is first called at the next press.
    for (const auto& callback : std::vector(pressed_callbacks))
        if (callback) callback();
}

}
