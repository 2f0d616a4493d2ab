/*
 * Lets the player pick one of several labels by arrow key, press or click. A pick doesn't change
 * the widget: it only calls on_pick with an index, and chosen moves when show_value is called,
 * which has the subclass redraw. So on_pick must be set before the player can pick. Disabled
 * indices are passed over on every way to a pick.
 */
#include "ui/widgets/choice.h"

namespace zarnui {

using enum ThemeColor;

Choice::Choice(ResourceId id, Element* parent, std::vector<std::string> labels) : Control(id, parent), labels(std::move(labels))
{
    set_height(48);
    set_fills(Elevated, TextA20);
    on_press = [this] { pick_next(); };
}

// Redraws only if the index or the disabled set has changed since the last time. The index must
// belong to a label: Select looks it up with at(), which throws otherwise.
void Choice::show_value(int index)
{
    if (index == chosen && shown_disabled == disabled_values) return;
    chosen = index;
    shown_disabled = disabled_values;
    show_chosen();
}

void Choice::set_input_value(const ElementValue& value)
{
    // The range is checked before the cast, so NaN, -1 or a number past the end is dropped.
    if (const double index = to_number(value); index >= 0 && index < double(labels.size())) show_value(int(index));
}

bool Choice::step(int direction)
{
    // With 0 chosen and 1 disabled, a step of 1 goes on to 2. When nothing is left in that
    // direction the answer is false, and Control doesn't stop the event.
    for (int index = chosen + direction; index >= 0 && index < std::ssize(labels); index += direction) {
        if (disabled_values.contains(index)) continue;
        on_pick(index);
        return true;
    }
    return false;
}

void Choice::pick_next()
{
    if (step(1)) return;
    // Unlike an arrow key, a press wraps round: from the last label it looks again from 0 up to
    // the chosen one.
    for (int index = 0; index < chosen; ++index)
        if (!disabled_values.contains(index)) return on_pick(index);
}

Element* Choice::add_clickable_part(std::function<void()> on_click)
{
    Listener* const part = create_child<Listener>(events(EventType::Click));
    part->handler = [this, on_click = std::move(on_click)](const Event& event) {
        if (event.type != EventType::Click) return;
        // Keeps the click from the control itself, whose on_press would pick the next value as
        // well.
        event.stop();
        if (is_enabled()) on_click();
    };
    fill_rest(as_row(part));
    part->set_height(40);
    return part;
}

Radio::Radio(ResourceId id, Element* parent, std::vector<std::string> names) : Choice(id, parent, std::move(names))
{
    set_padding(4);
    for (int index = 0; index < std::ssize(labels); ++index) {
        Element* const segment = add_clickable_part([this, index] {
            if (!disabled_values.contains(index)) on_pick(index);
        });
        segment->set_justify_content(JustifyContent::Center);
        segment->set_property(Property::MinWidth, automatic);  // a long name takes room from the others
        pad(segment, 0, 8);
        segments.push_back(segment->create_child<Label>(labels[index]));
        segments.back()->set_white_space(WhiteSpace::Nowrap);
    }
}

void Radio::show_chosen()
{
    for (int index = 0; index < std::ssize(segments); ++index) {
        Label* const segment = segments[index];
        fill(segment->get_parent(), index == chosen ? Primary : Transparent, 6);
        segment->set_color(index == chosen ? White : TextDim);
        segment->set_font_weight(index == chosen ? 700 : 400);
        segment->set_opacity(disabled_values.contains(index) ? 0.4f : 1);
    }
}

Select::Select(ResourceId id, Element* parent, std::vector<std::string> names) : Choice(id, parent, std::move(names))
{
    pad(this, 0, 12);
    add_icon(add_clickable_part([this] { step(-1); }), "Arrow", 24, TextDim)->rotate(180);
    Element* const right_half = add_clickable_part([this] { step(1); });
    right_half->set_justify_content(JustifyContent::FlexEnd);
    add_icon(right_half, "Arrow", 24, TextDim);

    Element* const middle = add_row(this);
    middle->set_position(Position::Absolute);
    middle->set_inset(0);
    middle->set_justify_content(JustifyContent::Center);
    // The name lies over both halves, so clicks must pass through it to reach them.
    middle->set_pointer_events(PointerEvents::None);
    label = add_bold(middle, "");
}

Choice* add_choice(Element* parent, const std::vector<std::string>& labels)
{
    constexpr std::size_t most_segments = 4, most_letters = 40;
    std::size_t letters = 0;
    // Counts bytes, not letters. Two labels of 20 bytes each still make a Radio; one byte more
    // makes a Select.
    for (const std::string& label : labels) letters += label.size();
    if (labels.size() > most_segments || letters > most_letters) return parent->create_child<Select>(labels);
    return parent->create_child<Radio>(labels);
}

}
