// The first screen: the artwork, and the ways into the game and the settings.
#pragma once

#include "runtime/games.h"
#include "ui/elements/game_option.h"
#include "ui/menus/config_modal.h"

#include <future>

namespace zarnui {

class Launcher {
public:
    Launcher(Screens& screens, Prompt& prompt, ConfigModal& settings, std::string game_id);
    Launcher(const Launcher&) = delete;

    void update();  // it is shown while nothing else is, until the game starts

private:
    struct Refusal {
        std::string header, text;
    };

    void add_options(Element* area);
    void select_rom();
    static std::optional<Refusal> ask_for_rom(const std::string& game_id);

    Screens& screens;
    Prompt& prompt;
    ConfigModal& settings;
    const std::string game_id;
    const ContextId context = create_context();
    GameOption *start_option, *load_option;
    bool rom_valid = false;
    std::future<std::optional<Refusal>> selection;
};

}
