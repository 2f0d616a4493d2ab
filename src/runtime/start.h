// Starts the game that the player chose, and tells everyone when the program shall end.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

namespace zarn {

// From any thread. The game must be registered. While no image of it is stored, the demonstration takes its place.
// A game mode is the id of a mod that offers one.
void start_game(const std::string& game_id, const std::string& game_mode = {});
bool is_game_started();  // from that call on, unless the start fails
void request_exit();
bool is_exit_requested();

// Puts a game's mods into the memory from an address on, and gives the address behind them; or tells the player why it can't.
using ModLoader = std::function<std::optional<std::uint32_t>(const std::string& mod_game_id, const std::string& game_mode,
                                                             std::uint32_t address)>;

// Waits for such a start, and comes back when the game's own threads have taken over, or when the program shall end.
// What can't be started is told, and another start can follow.
void run_chosen_game(const ModLoader& load_mods);

}
