#include "ui/elements/game_option.h"

namespace zarnui {

GameOption::GameOption(ResourceId id, Element* parent, std::string_view title, std::function<void()> callback,
                       GameOptionsMenuLayout layout)
    : Pressable(id, parent), callback(std::move(callback)), label(create_child<Label>(title, Typography::LabelLarge))
{
    constexpr JustifyContent places[] = {JustifyContent::FlexStart, JustifyContent::Center, JustifyContent::FlexEnd};
    if (layout <= GameOptionsMenuLayout::Right) set_justify_content(places[std::size_t(layout)]);
    disabled_style.set_tab_index_none();
    disabled_style.set_cursor(Cursor::None);
    apply_option_styles();
}

void GameOption::apply_option_styles()
{
    constexpr float padding = 16, disabled_opacity = 0.5f;
    set_width(100, Unit::Percent);
    set_padding(padding);
    set_border_radius(border_radius_small);
    set_opacity(1);
    set_background_color(ThemeColor::Transparent);
    set_color(ThemeColor::TextDim);
    for (Style* const lit : {&hover_style, &focus_style}) {
        lit->set_background_color(ThemeColor::Elevated);
        lit->set_color(ThemeColor::TextActive);
    }
    for (Style* const disabled : {&disabled_style, &hover_disabled_style}) {
        disabled->set_opacity(disabled_opacity);
        disabled->set_background_color(ThemeColor::Transparent);
    }
}

void GameOption::process_event(const Event& event)
{
    Pressable::process_event(event);
    if (!is_style_enabled(state::focus)) return;
    if (event.type == EventType::Update) {
        focus_style.set_color(pulse_color());
        apply_all_styles();
    }
    queue_update_self();
}

}
