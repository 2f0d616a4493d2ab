#include "ui/elements/focus_border.h"

namespace zarnui {

FocusBorder::FocusBorder(ResourceId id, Element* parent, bool outset) : Element(id, parent)
{
    constexpr float width = 2 * border_width;
    set_position(Position::Absolute);
    set_pointer_events(PointerEvents::None);
    set_border_width(width);
    set_inset(-(width + width * (outset ? 2 : 1)));
    set_border_color(ThemeColor::PrimaryL, 0);
}

void FocusBorder::process_event(const Event& event)
{
    if (event.type != EventType::Update) return;
    const bool pulses = get_parent() && get_parent()->is_style_enabled(state::focus);
    if (pulses) set_border_color(pulse_color());
    else if (pulsed) set_border_color(ThemeColor::PrimaryL, 0);
    pulsed = pulses;
    queue_update_self();
}

}
