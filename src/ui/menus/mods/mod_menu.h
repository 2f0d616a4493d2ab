// The settings' page of the mods.
#pragma once

#include "ui/menus/mods/mod_details_panel.h"
#include "ui/menus/mods/mod_installer.h"
#include "ui/menus/mods/mod_list.h"
#include "ui/menus/mods/mod_options_modal.h"

namespace zarnui {

class ModMenu : public Element {
public:
    ModMenu(ResourceId id, Element* parent, ModLibrary& mods, ModInstaller& installer, ModOptionsModal& options);

private:
    void create_mod_list();
    void enable_selected(bool enabled);
    void configure_selected();

    ModLibrary& mods;
    ModOptionsModal& options;
    Element* body;
    LongText* problems;  // of mods that are not in the list
    ModList* list = nullptr;
    std::optional<std::pair<int, bool>> shown;  // which scan, and whether a game had been started
};

}
