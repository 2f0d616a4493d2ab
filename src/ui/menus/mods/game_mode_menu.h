// The choice between the game itself and the modes that mods offer, before it starts.
#pragma once

#include "ui/menus/modal.h"
#include "ui/menus/mods/mod_library.h"

namespace zarnui {

class GameModeMenu : public Modal {
public:
    // A mode is the id of its mod; the game itself has an empty one.
    GameModeMenu(Screens& screens, ModLibrary& mods, const zarn::GameEntry& game,
                 std::function<void(const std::string& mode)> on_selected);

    bool has_choice() const { return mods.manager.num_custom_gamemode_mods(mods.game_mod_id) > 0; }
    void open();  // on the mode that was started last

private:
    void handle(MenuAction action) override;
    Element* add_option(const std::string& mode, std::string_view title, std::string_view thumbnail_source);

    ModLibrary& mods;
    const zarn::GameEntry game;
    const std::function<void(const std::string&)> on_selected;
    Element* option_list;
};

}
