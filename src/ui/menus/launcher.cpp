#include "ui/menus/launcher.h"

#include "base/threads.h"
#include "base/version.h"
#include "runtime/discovery.h"
#include "runtime/start.h"
#include "ui/dialogs/file_dialog.h"
#include "ui/elements/document.h"
#include "ui/menus/errors.h"

namespace zarnui {

static Element* placed(Element* element, float left_percent, float top_percent)
{
    element->set_position(Position::Absolute);
    element->set_left(left_percent, Unit::Percent);
    element->set_top(top_percent, Unit::Percent);
    element->translate(-50, -50, Unit::Percent);
    return element;
}

Launcher::Launcher(Screens& screens, ConfigModal& settings, ModLibrary& mods, const zarn::GameEntry& game)
    : screens(screens),
      settings(settings),
      game_id(game.game_id),
      game_modes(screens, mods, game, [this](const std::string& mode) { start(mode); })
{
    const ContextScope scope(context);
    Element* const page = context.get_root_element()->create_child();
    page->set_position(Position::Absolute);
    page->set_inset(0);
    page->set_background_color(ThemeColor::Background1);
    Element* const artwork = placed(page->create_child<Svg>("launcher/background.svg"), 50, 50);
    artwork->set_min_width(100, Unit::Percent);
    artwork->set_min_height(100, Unit::Percent);
    placed(page->create_child<Svg>("launcher/title.svg"), 50, 25)->set_height(292);

    Element* const area = page->create_child();
    area->set_position(Position::Absolute);
    area->set_inset(24);
    add_options(area);

    // These keys hold once the game runs, whose own menus name the console's buttons.
    HintBar* const hint_bar = page->create_child<HintBar>(screens);
    hint_bar->set_background_color(ThemeColor::BGShadow2);
    every_frame(page, [hint_bar] {
        using zarninput::GameInput;
        hint_bar->show({{{}, "In the game:"},
                        {{GameInput::A}, "A: choose, accelerate"},
                        {{GameInput::B}, "B: go back, brake"},
                        {{GameInput::START}, "Start: pause"},
                        {{GameInput::TOGGLE_MENU}, "Settings"}});
    });

    Label* const version = page->create_child<Label>(std::string("v") + base::program_version, LabelStyle::Small);
    version->set_position(Position::Absolute);
    version->set_left(4);
    version->set_bottom(4);

    if (!zarn::is_rom_valid(game_id) && !zarn::is_game_started())
        search = std::jthread([game](const std::stop_token& stop) {
            base::name_thread("ROM Search");
            base::lower_priority(base::Priority::Low);
            zarn::find_rom(game, stop);
        });
}

void Launcher::add_options(Element* area)
{
    menu = add_column(area);
    menu->set_position(Position::Absolute);
    menu->set_left(25, Unit::Percent);
    menu->set_width(50, Unit::Percent);
    place_menu(37, 2);  // close together, or the last row would lie on the road
    menu->set_as_navigation_container(NavigationType::Vertical);
    menu->set_nav_wrap(true);
    every_frame(area, [this] { menu->set_opacity(game_modes.is_open() ? 0 : 1); });

    const auto add = [this](std::string_view title, std::function<void()> action) {
        return menu->create_child<GameOption>(title, std::move(action), GameOptionsMenuLayout::Center);
    };
    start_option = add("Play Demonstration", [this] {
        if (game_modes.has_choice()) game_modes.open();
        else start({});
    });
    load_option = add("Load ROM", [this] { selection.start([id = game_id] { return ask_for_rom(id); }); });
    add("Controls", [this] { settings.open_tab("controls"); });
    add("Settings", [this] { settings.open_tab("general"); });
    add("Mods", [this] { settings.open_tab("mods"); });
    add("Exit", zarn::request_exit);
    context.set_autofocus_element(start_option);
}

void Launcher::place_menu(float top_percent, float gap)
{
    menu->set_top(top_percent, Unit::Percent);
    menu->set_gap(gap);
}

void Launcher::start(const std::string& game_mode)
{
    search.request_stop();
    zarn::start_game(game_id, game_mode);
    screens.hide_all_contexts();
}

std::optional<Launcher::Refusal> Launcher::ask_for_rom(const std::string& game_id)
{
    if (!can_open_file_dialog())
        return Refusal{"No file dialog could be opened.",
                       "Name the ROM file on the command line, or put it among your downloads, on your desktop or in your "
                       "documents, and start the program again."};
    const std::vector<base::Path> files = open_file_dialog(FileChoice::One);
    if (files.empty()) return {};
    const zarn::RomAnswer answer = zarn::select_rom(files.front(), game_id);
    if (answer.error == zarn::RomValidationError::Valid) return {};
    return Refusal{"The ROM can't be used.", describe(answer)};
}

void Launcher::update()
{
    if (zarn::is_game_started()) return;
    if (screens.shown().empty()) screens.show_context(context);
    if (const std::optional<Refusal> refusal = selection.take_result().value_or(std::nullopt))
        log_and_queue_error(refusal->header, refusal->text);

    if (rom_valid || !zarn::is_rom_valid(game_id)) return;
    rom_valid = true;
    search.request_stop();
    const ContextScope scope(context);
    start_option->set_title("Start Game");
    if (scope.get_focused_resource() == load_option) start_option->focus();
    load_option->hide();
    place_menu(39, 8);
}

}
