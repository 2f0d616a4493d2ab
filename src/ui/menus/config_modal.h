// The settings: a tab for each group of options, one for the controls and one for the mods.
#pragma once

#include "settings/options.h"
#include "ui/menus/assign_players.h"
#include "ui/menus/mods/mod_installer.h"
#include "ui/menus/mods/mod_options_modal.h"
#include "ui/menus/open_page.h"

namespace zarnui {

class ConfigModal : public Modal {
public:
    ConfigModal(Screens& screens, Prompt& prompt, ModLibrary& mods, ModInstaller& installer);

    void open_modal();  // on the tab that it was closed on
    void open_tab(std::string_view id);
    void save_page();  // for when something else takes its place, and it may never be left

    OpenPage open_page;  // its changes don't wait to be applied

private:
    struct Tab {
        std::string name, id;
        std::function<void(Element* area)> build;
        std::function<base::Outcome()> save = {};  // none where each change is kept at once
        zarn::config::Config* pending = nullptr;   // whose changes wait until the player applies them
        Control* button = nullptr;
    };

    Tab tab_of(zarn::config::Config& config);
    void fill_header(Element* header);
    void handle(MenuAction action) override;
    std::vector<Hint> hints() const override;
    bool has_unapplied_changes() const;
    void apply_page();
    bool leave_tab(bool is_closing);  // false when the player is asked first
    void select_tab(std::size_t index);
    void show_tab(std::size_t index);
    void close();

    Prompt& prompt;
    AssignPlayersModal assignment{screens};
    ModOptionsModal mod_options{screens, prompt, open_page};
    std::vector<Tab> tabs;
    std::size_t current = 0;
    Element* page_area;
};

}
