#include "app/game_choice.h"

#include "base/log.h"
#include "runtime/games.h"
#include "runtime/start.h"

#include <algorithm>

namespace dravik {

using base::log;
using zarn::mods::ModContext, zarn::mods::ModDetails;

static void print_game_list()
{
    for (const auto& [id, game] : zarn::games())
        log("\"%s\" (%s)%s", game.mod_game_id.c_str(), game.display_name.c_str(), zarn::is_rom_valid(id) ? "" : " (No ROM)");
}

static void print_game_mode_list(const std::vector<ModDetails>& modes, const ModContext& mods)
{
    for (const ModDetails& mode : modes)
        log("\"%s\" (%s)%s", mode.id().c_str(), mode.manifest.display_name.c_str(),
            mods.is_mod_active(mode.id()) ? "" : " (Disabled)");
}

// Tells the player why, if it can't be started.
static bool has_game_mode(const std::string& name, const std::string& game, const ModContext& mods)
{
    std::vector<ModDetails> modes = mods.get_all_mod_details(game);
    std::erase_if(modes, [](const ModDetails& mod) { return !mod.manifest.custom_gamemode; });
    const auto mode = std::ranges::find(modes, name, &ModDetails::id);
    if (mode != modes.end() && mods.is_mod_active(name)) return true;

    if (name.empty()) log("No argument was specified for the game mode. Possible options are:");
    else {
        if (mode != modes.end()) log("Game mode \"%s\" is disabled. Please enable it on the mods menu first.", name.c_str());
        log("Game mode \"%s\" is not available. Possible options are:", name.c_str());
    }
    print_game_mode_list(modes, mods);
    return false;
}

void handle_command_line(const RunSettings& settings, const ModContext& mods)
{
    const std::string name = settings.game.value_or("");
    if (name.empty()) {
        if (settings.game) {
            log("No argument was specified for the game. Possible options are:");
            print_game_list();
        }
        if (settings.game_mode == "")
            log("No argument was specified for the game mode. The game must be specified first to show the options.");
        return;
    }
    const auto& games = zarn::games();
    const auto game = std::ranges::find_if(games, [&](const auto& entry) { return entry.second.mod_game_id == name; });
    if (game == games.end()) {
        log("Game \"%s\" is not available. Possible options are:", name.c_str());
        return print_game_list();
    }
    if (!settings.game_mode || has_game_mode(*settings.game_mode, name, mods))
        zarn::start_game(game->first, settings.game_mode.value_or(""));
}

}
