// The player's choices among the mods, as "mods.json" keeps them.
#pragma once

#include <set>
#include <string>
#include <vector>

namespace zarn::mods {

// It also keeps the ids of mods that aren't there: one that can't be opened today has its place and its state tomorrow.
struct ModList {
    std::set<std::string> enabled;
    std::vector<std::string> order;  // each id once
    std::string latest_game_mode;
};

ModList read_mod_list();
void save_mod_list(const ModList& list);  // in the background

}
