/*
 * Shows a paragraph that can be scrolled by key, and checks in each frame whether it overflows, so
 * that the control takes the focus only while there is something to scroll.
 */
#include "ui/widgets/long_text.h"

namespace zarnui {

LongText::LongText(ResourceId id, Element* parent) : Control(id, parent)
{
    set_align_items(AlignItems::Stretch);
    set_min_height(0);
    set_cursor(Cursor::None);
    set_focusable(false);
    paragraph = add_paragraph(this, "");
    fill_rest(paragraph);
    every_frame(this, [this] {
        if (const bool now = paragraph->get_scroll_range() > 0; std::exchange(overflows, now) != now) set_focusable(now);
    });
}

void LongText::set_text(std::string_view text)
{
    // Only a different text goes back to the top; setting the same one again keeps the player's
    // place.
    if (std::exchange(shown, text) != text) paragraph->scroll_by(-paragraph->get_scroll_top());
    paragraph->set_text(text);
}

void LongText::process_event(const Event& event)
{
    Control::process_event(event);
    if (event.type != EventType::Navigate) return;
    const NavDirection direction = event.get<EventNavigate>().direction;
    const float step = paragraph->get_client_height() / 4;
    // scroll_by's answer decides whether the event is stopped here or goes on.
    if ((direction == NavDirection::Up && paragraph->scroll_by(-step)) ||
        (direction == NavDirection::Down && paragraph->scroll_by(step)))
        event.stop();
}

}
