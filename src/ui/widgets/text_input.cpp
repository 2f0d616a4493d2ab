/*
 * Sets up an input element of one line and hands the text of each Text event to on_edit, after
 * Control has dealt with the event.
 */
#include "ui/widgets/text_input.h"

namespace zarnui {

TextInput::TextInput(ResourceId id, Element* parent) : Control(id, parent, border_radius_small, "input")
{
    constexpr float height = 48;
    set_display(Display::Block);
    set_height(height);
    // As high as the room between the borders, which centres the line.
    set_line_height(height - 2 * border_width);
    pad(this, 0, 16);
    set_background_color(ThemeColor::BGShadow);
    outline(this, ThemeColor::Border);
}

void TextInput::process_event(const Event& event)
{
    Control::process_event(event);
    if (event.type == EventType::Text && on_edit) on_edit(event.get<EventText>().text);
}

}
