#include "ui/menus/config_modal.h"

#include "runtime/start.h"
#include "settings/settings.h"
#include "ui/menus/controls_page.h"
#include "ui/menus/mods/mod_menu.h"
#include "ui/menus/options_page.h"

namespace zarnui {

using enum ThemeColor;
using zarninput::GameInput;

ConfigModal::ConfigModal(Screens& screens, Prompt& prompt, ModLibrary& mods, ModInstaller& installer)
    : Modal(screens, ModalOverlay), prompt(prompt)
{
    tabs = {tab_of(dravik::general_config()),
            tab_of(dravik::graphics_config()),
            {"Controls", "controls",
             [this, &screens](Element* area) { area->create_child<ConfigPageControls>(screens, assignment); },
             [&screens] { return screens.input.save(); }},
            tab_of(dravik::sound_config()),
            {"Mods", "mods",
             [this, &mods, &installer](Element* area) { area->create_child<ModMenu>(mods, installer, mod_options); }}};

    const ContextScope scope(context);
    fill_header(start_page());
    page_area = add_column(frame);
    fill_rest(page_area);
}

ConfigModal::Tab ConfigModal::tab_of(zarn::config::Config& config)
{
    return {config.name, config.id,
            [this, &config](Element* area) { area->create_child<ConfigPageOptionsMenu>(config, [this] { apply_page(); }); },
            [&config] { return config.save_config(); }, config.requires_confirmation ? &config : nullptr};
}

void ConfigModal::fill_header(Element* header)
{
    for (std::size_t index = 0; index < tabs.size(); ++index) {
        Control* const button = tabs[index].button = header->create_child<Control>(26.f);
        button->set_height(52);
        pad(button, 0, 28);
        button->create_child<Label>(tabs[index].name, Typography::LabelSmall)->set_text_transform(TextTransform::Uppercase);
        button->on_press = [this, index] { select_tab(index); };
    }
    add_spacer(header);
    add_icon_button(header, "Quit", 56, Text, [this] {
        if (zarn::is_game_started()) prompt.open_quit_game_prompt();
        else zarn::request_exit();
    });
    add_icon_button(header, "X", 56, Text, [this] { close(); });
}

void ConfigModal::open_modal()
{
    show_tab(current);
    screens.show_context(context);
}

void ConfigModal::open_tab(std::string_view id)
{
    if (const auto tab = std::ranges::find(tabs, id, &Tab::id); tab != tabs.end()) current = std::size_t(tab - tabs.begin());
    open_modal();
}

void ConfigModal::show_tab(std::size_t index)
{
    const ContextScope scope(context);
    current = index;
    for (const Tab& tab : tabs) {
        const bool is_current = &tab == &tabs[current];
        tab.button->set_fills(is_current ? Text : Transparent, is_current ? Text : Elevated);
        tab.button->set_text_colors(is_current ? Background1 : TextInactive, is_current ? Background1 : Text);
        tab.button->set_nav_preferred(is_current);
    }
    context.set_autofocus_element(tabs[current].button);
    page_area->clear_children();
    tabs[current].build(page_area);
    open_page.open(tabs[current].pending ? nullptr : tabs[current].save);
}

void ConfigModal::select_tab(std::size_t index)
{
    if (index != current && leave_tab(false)) show_tab(index);
    if (screens.leader != Leader::Mouse) tabs[current].button->focus();
}

void ConfigModal::close()
{
    if (!leave_tab(true)) return;
    open_page.close();
    screens.hide_context(context);
}

bool ConfigModal::has_unapplied_changes() const
{
    return tabs[current].pending && tabs[current].pending->has_unapplied_changes();
}

void ConfigModal::apply_page() { prompt.note_save(tabs[current].save()); }

void ConfigModal::save_page() { prompt.note_save(open_page.save()); }

bool ConfigModal::leave_tab(bool is_closing)
{
    if (!has_unapplied_changes()) {
        save_page();
        return true;
    }
    zarn::config::Config& config = *tabs[current].pending;
    const auto answer = [this, is_closing](auto settle) {
        return [this, is_closing, settle] {
            settle();
            if (is_closing) close();
        };
    };
    prompt.show_prompt(config.name + " options have unapplied changes.", "Would you like to apply or discard the changes?",
                       {{"Apply", ButtonStyle::Success, answer([this] { apply_page(); })},
                        {"Discard", ButtonStyle::Danger, answer([&config] { config.revert_temp_config(); })}});
    return false;
}

void ConfigModal::handle(MenuAction action)
{
    switch (action) {
    case MenuAction::Toggle: return close();
    case MenuAction::TabLeft: return select_tab((current + tabs.size() - 1) % tabs.size());
    case MenuAction::TabRight: return select_tab((current + 1) % tabs.size());
    case MenuAction::Back:
        if (ContextScope(context).get_focused_resource() == tabs[current].button) close();
        else tabs[current].button->focus();
        return;
    case MenuAction::Apply:
        if (has_unapplied_changes()) apply_page();
        return;
    default: return;
    }
}

std::vector<Hint> ConfigModal::hints() const
{
    if (screens.input.is_scanning()) return {{{GameInput::TOGGLE_MENU}, "Cancel"}};
    std::vector<Hint> all = {{{GameInput::ACCEPT_MENU}, "Accept"},
                             {{GameInput::BACK_MENU}, "Back"},
                             {{GameInput::TAB_LEFT_MENU, GameInput::TAB_RIGHT_MENU}, "Tabs"},
                             {{GameInput::TOGGLE_MENU}, "Close"}};
    if (has_unapplied_changes()) all.insert(all.begin() + 1, Hint{{GameInput::APPLY_MENU}, "Apply"});
    return all;
}

}
