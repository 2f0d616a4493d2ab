#include "ui/menus/mods/game_mode_menu.h"

#include "ui/elements/game_option.h"

namespace zarnui {

namespace {

// A row of the launcher, with a picture before its words.
class GameModeOption : public GameOption {
public:
    GameModeOption(ResourceId id, Element* parent, std::string_view title, std::string_view thumbnail_source,
                   std::function<void()> on_selected)
        : GameOption(id, parent, title, std::move(on_selected), GameOptionsMenuLayout::Right)
    {
        set_flex_direction(FlexDirection::RowReverse);
        set_gap(16);
        set_height(136);
        set_padding(8);
        set_color(ThemeColor::Text);
        add_thumbnail(this, 120)->set_src(thumbnail_source);
    }

private:
    void process_event(const Event& event) override
    {
        GameOption::process_event(event);
        if (event.type == EventType::Focus && event.get<EventFocus>().active) scroll_into_view(true);
    }
};

}

GameModeMenu::GameModeMenu(Screens& screens, ModLibrary& mods, const zarn::GameEntry& game,
                           std::function<void(const std::string&)> on_selected)
    : Modal(screens, ThemeColor::ModalOverlay), mods(mods), game(game), on_selected(std::move(on_selected))
{
    constexpr float bar_height = 112;
    const ContextScope scope(context);
    fill_rest(frame);
    frame->set_max_width(1376);
    frame->set_border_width(0);

    Element* const header = add_row(frame);
    header->set_height(bar_height);
    header->set_justify_content(JustifyContent::Center);
    header->create_child<Label>("Select Game Mode", Typography::Header3);

    option_list = frame->create_child();
    option_list->set_max_height(612);
    option_list->set_overflow_y(Overflow::Auto);
    option_list->set_as_navigation_container(NavigationType::Vertical);

    Element* const footer = add_row(frame);
    footer->set_height(bar_height);
    Button* const back = footer->create_child<Button>("Go back", ButtonStyle::Flat, Button::medium);
    back->set_white_space(WhiteSpace::Nowrap);
    back->add_pressed_callback([this] { handle(MenuAction::Back); });
}

Element* GameModeMenu::add_option(const std::string& mode, std::string_view title, std::string_view thumbnail_source)
{
    return option_list->create_child<GameModeOption>(title, thumbnail_source, [this, mode] { on_selected(mode); });
}

void GameModeMenu::open()
{
    const ContextScope scope(context);
    option_list->clear_children();
    Element* latest = add_option("", game.display_name, mods.get_game_thumbnail_source(game));
    for (const ModDetails& mod : mods.in_order()) {
        if (!mod.manifest.custom_gamemode || !mods.manager.is_mod_active(mod.id())) continue;
        Element* const option = add_option(mod.id(), mod.manifest.display_name, mods.get_mod_thumbnail_source(mod));
        if (mod.id() == mods.manager.get_latest_game_mode()) latest = option;
    }
    latest->scroll_into_view();
    context.set_autofocus_element(latest);
    screens.show_context(context);
}

void GameModeMenu::handle(MenuAction action)
{
    if (action == MenuAction::Back || action == MenuAction::Toggle) screens.hide_context(context);
}

}
