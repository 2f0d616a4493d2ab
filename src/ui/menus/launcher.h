// The first screen: the artwork, and the ways into the game and the settings.
#pragma once

#include "runtime/games.h"
#include "ui/elements/game_option.h"
#include "ui/menus/config_modal.h"
#include "ui/menus/errand.h"
#include "ui/menus/mods/game_mode_menu.h"

namespace zarnui {

class Launcher {
public:
    Launcher(Screens& screens, ConfigModal& settings, ModLibrary& mods, const zarn::GameEntry& game);
    Launcher(const Launcher&) = delete;

    void update();  // it is shown while nothing else is, until the game starts

private:
    struct Refusal {
        std::string header, text;
    };

    void add_options(Element* area);
    void place_menu(float top_percent, float gap);
    void start(const std::string& game_mode);
    static std::optional<Refusal> ask_for_rom(const std::string& game_id);

    Screens& screens;
    ConfigModal& settings;
    const std::string game_id;
    GameModeMenu game_modes;
    const ContextId context = create_context();
    Element* menu;
    GameOption *start_option, *load_option;
    bool rom_valid = false;
    Errand<std::optional<Refusal>> selection;
    std::jthread search;  // for an image that the player has somewhere
};

}
