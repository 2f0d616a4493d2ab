#include "ui/menus/mods/mod_menu.h"

#include "runtime/start.h"

namespace zarnui {

ModMenu::ModMenu(ResourceId id, Element* parent, ModLibrary& mods, ModInstaller& installer, ModOptionsModal& options)
    : Element(id, parent), mods(mods), options(options)
{
    fill_rest(as_column(this));
    body = add_row(this);
    fill_rest(body);
    body->set_align_items(AlignItems::Stretch);
    body->set_as_navigation_container(NavigationType::Horizontal);

    problems = create_child<LongText>();
    problems->set_margin(8);  // for the ring of its focus
    pad(problems, 8, 16);
    problems->set_max_height(136);

    Element* const footer = add_footer(this);
    Button* const install =
        add_button(footer, "Install Mods", ButtonStyle::Primary, [&installer] { installer.ask_for_files(); });
    add_spacer(footer);
    Button* const refresh = add_icon_button(footer, "Reset", Button::large, ThemeColor::Text, [&mods] { mods.rescan(); });
    refresh->set_style(ButtonStyle::Secondary);
    add_button(footer, "Open Mods Folder", ButtonStyle::Elevated, [&installer] { installer.show_mods_folder(); });

    every_frame(this, [this, install, refresh] {
        const bool is_started = zarn::is_game_started();
        if (const std::pair now(this->mods.scan_count(), is_started); std::exchange(shown, now) == now) return;
        install->set_enabled(!is_started);
        refresh->set_enabled(!is_started);
        refresh->set_opacity(is_started ? 0.4f : 1);  // for its icon
        create_mod_list();
    });
}

// A drag that is under way ends with its list.
void ModMenu::create_mod_list()
{
    body->clear_children();
    const std::string found_problems = mods.manager.get_problems();
    problems->set_text(found_problems);
    problems->set_display(found_problems.empty() ? Display::None : Display::Flex);
    if (mods.in_order().empty()) {
        Element* const notice = add_row(body);
        fill_rest(notice);
        notice->set_justify_content(JustifyContent::Center);
        notice->create_child<Label>("You have no mods. Go get some!", LabelStyle::Large);
        return;
    }
    Element* const left_half = add_column(body);
    fill_rest(left_half);
    left_half->set_as_navigation_container(NavigationType::Vertical);
    left_half->set_nav_preferred(true);
    auto* const panel = body->create_child<ModDetailsPanel>([this](bool enabled) { enable_selected(enabled); },
                                                            [this] { configure_selected(); },
                                                            [this](int direction) { list->move_selected(direction); });
    list = left_half->create_child<ModList>(mods, [this, panel](const ModDetails& mod) { panel->show_mod(mods, mod); });
}

void ModMenu::enable_selected(bool enabled)
{
    mods.manager.enable_mod(list->selected_mod().id(), enabled);
    list->show_mods();  // also those that it needs have changed
}

void ModMenu::configure_selected()
{
    const ModDetails& mod = list->selected_mod();
    if (const auto config = mods.manager.get_mod_config(mod.id())) options.open(mod.manifest.display_name, config);
}

}
