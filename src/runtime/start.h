// Starts the game that the player chose, and tells everyone when the program shall end.
#pragma once

#include <string>

namespace zarn {

// From any thread. The game must be registered. While no image of it is stored, the demonstration takes its place.
void start_game(const std::string& game_id);
bool is_game_started();  // from that call on, unless the start fails
void request_exit();
bool is_exit_requested();

// Waits for such a start, and comes back when the game's own threads have taken over, or when the program shall end.
// What can't be started is told, and another start can follow.
void run_chosen_game();

}
