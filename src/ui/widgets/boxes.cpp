/*
 * Builds the small parts of a screen as thin layers over the elements' style setters. Functions
 * that take a box restyle it in place; those that add a box make a child of the parent and pass it
 * through the former, so a row's layout is set in one place. Only every_frame keeps something
 * running: a hidden Listener on the parent that queues its own next update.
 */
#include "ui/widgets/boxes.h"

namespace zarnui {

void Listener::process_event(const Event& event)
{
    if (handler) handler(event);
}

void every_frame(Element* parent, std::function<void()> function)
{
    // Called before the function is moved into the handler below, so what it sets up is there at
    // once.
    function();
    Listener* const listener = parent->create_child<Listener>(0u);
    listener->hide();
    listener->handler = [listener, function = std::move(function)](const Event&) {
        function();
        // Each run has to ask for the next update, or the calls would end after one.
        listener->queue_update_self();
    };
    listener->queue_update_self();
}

Element* as_row(Element* box, float gap)
{
    box->set_display(Display::Flex);
    box->set_flex_direction(FlexDirection::Row);
    box->set_align_items(AlignItems::Center);
    box->set_gap(gap);
    return box;
}

Element* as_column(Element* box, float gap)
{
    box->set_display(Display::Flex);
    box->set_flex_direction(FlexDirection::Column);
    box->set_align_items(AlignItems::Stretch);
    box->set_gap(gap);
    return box;
}

Element* add_row(Element* parent, float gap) { return as_row(parent->create_child(), gap); }

Element* add_column(Element* parent, float gap) { return as_column(parent->create_child(), gap); }

Element* add_centred_box(Element* parent, float width, float height)
{
    Element* const box = add_row(parent);
    box->set_justify_content(JustifyContent::Center);
    fix_size(box, width, height);
    return box;
}

void add_spacer(Element* parent) { fill_rest(parent->create_child()); }

// With a basis of 0 the contents' width is left out of account: two such boxes in a row of 200 get
// 100 each if their contents fit.
void fill_rest(Element* box) { box->set_flex(1, 1, 0); }

void pad(Element* box, float above_and_below, float sides)
{
    // This sets all four sides, so it must come before the two calls that replace left and right.
    box->set_padding(above_and_below);
    box->set_padding_left(sides);
    box->set_padding_right(sides);
}

void fix_size(Element* box, float width, float height)
{
    box->set_width(width);
    box->set_height(height);
    // Otherwise a crowded row could squeeze the box below the given size.
    box->set_flex_shrink(0);
}

void fill(Element* box, ThemeColor color, float radius)
{
    box->set_background_color(color);
    box->set_border_radius(radius);
}

void outline(Element* box, ThemeColor color, float width)
{
    box->set_border_width(width);
    box->set_border_color(color);
}

Label* add_bold(Element* parent, std::string_view text)
{
    Label* const label = parent->create_child<Label>(text);
    label->set_font_weight(700);
    return label;
}

Label* add_small(Element* parent, std::string_view text, ThemeColor color)
{
    Label* const label = parent->create_child<Label>(text, Typography::LabelTiny);
    label->set_letter_spacing(0);
    label->set_color(color);
    return label;
}

Label* add_paragraph(Element* parent, std::string_view text)
{
    Label* const label = parent->create_child<Label>(text);
    label->set_color(ThemeColor::TextDim);
    label->set_line_height(30);
    label->set_overflow_y(Overflow::Auto);
    label->set_overflow_wrap(OverflowWrap::Anywhere);  // of a long path the end counts most
    return label;
}

Svg* add_icon(Element* parent, std::string_view name, float size, ThemeColor color)
{
    Svg* const icon = parent->create_child<Svg>("icons/" + std::string(name) + ".svg");
    fix_size(icon, size, size);
    icon->set_image_color(color);
    return icon;
}

}
