#include "ui/menus/modal.h"

#include "ui/elements/document.h"
#include "ui/widgets/long_text.h"

namespace zarnui {

using enum ThemeColor;
using namespace zarninput;

Modal::Modal(Screens& screens, ThemeColor shade) : screens(screens)
{
    const ContextScope scope(context);
    Listener* const overlay = context.get_root_element()->create_child<Listener>(events(EventType::MenuAction));
    overlay->handler = [this](const Event& event) {
        if (event.type == EventType::MenuAction) handle(event.get<EventMenuAction>().action);
    };
    context.get_root_element()->set_key_receiver(overlay);
    as_row(overlay)->set_justify_content(JustifyContent::Center);
    overlay->set_position(Position::Absolute);
    overlay->set_inset(0);
    overlay->set_padding(32);
    overlay->set_padding_bottom(HintBar::height);
    overlay->set_background_color(shade);
    overlay->set_color(Text);

    frame = add_column(overlay);
    outline(frame, Border);

    HintBar* const hint_bar = overlay->create_child<HintBar>(screens);
    every_frame(overlay, [this, hint_bar] { hint_bar->show(hints()); });
}

// A keyboard has no Back, so there the hint names Toggle, which does the same in a dialog.
std::vector<Hint> Modal::hints() const
{
    return {{{GameInput::ACCEPT_MENU}, "Accept"},
            {{screens.leader == Leader::Controller ? GameInput::BACK_MENU : GameInput::TOGGLE_MENU}, "Cancel"}};
}

Element* Modal::start_page()
{
    frame->clear_children();
    fill_rest(frame);
    frame->set_max_width(1680);
    frame->set_height(100, Unit::Percent);
    fill(frame, Background2, border_radius_large);

    Element* const header = add_row(frame, 8);
    header->set_as_navigation_container(NavigationType::Horizontal);
    header->set_height(88);
    header->set_flex_shrink(0);
    header->set_padding_left(20);
    header->set_padding_right(16);
    header->set_background_color(Background3);
    header->set_border_top_left_radius(border_radius_large);
    header->set_border_top_right_radius(border_radius_large);
    header->set_border_bottom_width(border_width);
    header->set_border_bottom_color(BorderSoft);
    return header;
}

Element* Modal::start_dialog(float width, std::string_view title, std::string_view text)
{
    frame->clear_children();
    frame->set_width(width);
    fill(frame, Background3, border_radius_large);
    Element* const body = add_column(frame, 16);
    body->set_padding(40);
    body->set_padding_top(48);
    body->create_child<Label>(title, Typography::Header3)->set_line_height(44);
    auto* const words = body->create_child<LongText>();
    words->set_text(text);
    words->set_max_height(480);
    return body;
}

Element* Modal::add_dialog_footer()
{
    Element* const footer = add_footer(frame);
    pad(footer, 24, 40);
    return footer;
}

Element* add_footer(Element* parent)
{
    Element* const footer = add_row(parent, 20);
    footer->set_as_navigation_container(NavigationType::Horizontal);
    footer->set_flex_shrink(0);
    footer->set_padding(20);
    footer->set_background_color(BGShadow);
    footer->set_border_top_width(border_width);
    footer->set_border_top_color(BorderSoft);
    footer->set_border_bottom_left_radius(border_radius_large);
    footer->set_border_bottom_right_radius(border_radius_large);
    return footer;
}

}
