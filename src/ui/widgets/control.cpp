/*
 * Gives the widgets their common behaviour: focus, hover and disabled looks, presses, and steps by
 * the arrow keys. Events come in at process_event, which sets the looks first and then, if the
 * control is enabled, calls on_press or the subclass's step. The button functions at the end build
 * on Button instead and share none of this.
 */
#include "ui/widgets/control.h"

#include "ui/elements/focus_border.h"

namespace zarnui {

Control::Control(ResourceId id, Element* parent, float radius, std::string_view tag)
    : Element(id, parent, button_events | events(EventType::Navigate, EventType::Text), tag)
{
    as_row(this);
    enable_focus();
    set_position(Position::Relative);
    set_cursor(Cursor::Pointer);
    set_flex_shrink(0);
    set_border_radius(radius);
    add_style(&hover_style, state::hover);
    create_child<FocusBorder>(true)->set_border_radius(radius + 6);
}

void Control::set_fills(ThemeColor at_rest, ThemeColor hovered)
{
    set_background_color(at_rest);
    // The hover style was registered by pointer in the constructor, so a later change to it has to
    // be applied anew.
    hover_style.set_background_color(hovered);
    apply_all_styles();
}

void Control::set_text_colors(ThemeColor at_rest, ThemeColor hovered)
{
    set_color(at_rest);
    hover_style.set_color(hovered);
    apply_all_styles();
}

void Control::process_event(const Event& event)
{
    if (event.type == EventType::Focus) set_style_enabled(state::focus, event.get<EventFocus>().active);
    if (event.type == EventType::Hover) set_style_enabled(state::hover, event.get<EventHover>().active && is_enabled());
    // Handled before the return below, since a control that has just been disabled must still get
    // its faded look and leave the tab order.
    if (event.type == EventType::Enable) {
        set_opacity(is_enabled() ? 1 : 0.4f);
        set_cursor(is_enabled() ? Cursor::Pointer : Cursor::None);
        set_focusable(is_enabled());
    }
    if (!is_enabled()) return;
    if (event.type == EventType::Click && on_press) on_press();
    if (event.type != EventType::Navigate) return;
    const NavDirection direction = event.get<EventNavigate>().direction;
    // The event is stopped only if step reports a change. At the end of a range it stays free for
    // others to handle, as Up and Down do here.
    if ((direction == NavDirection::Left && step(-1)) || (direction == NavDirection::Right && step(1))) event.stop();
}

Button* add_button(Element* parent, std::string_view text, ButtonStyle style, std::function<void()> on_press)
{
    Button* const button = parent->create_child<Button>(text, style);
    button->add_pressed_callback(std::move(on_press));
    return button;
}

Button* add_icon_button(Element* parent, std::string_view icon, int size, ThemeColor color, std::function<void()> on_press)
{
    Button* const button = parent->create_child<Button>("", ButtonStyle::Flat, size);
    button->add_pressed_callback(std::move(on_press));
    button->set_padding(0);
    fix_size(button, float(size), float(size));
    add_icon(button, icon, float(size) / 2, color);
    return button;
}

}
