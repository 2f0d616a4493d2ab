// The game and the game mode that the command line names.
#pragma once

#include "app/run_settings.h"
#include "mods/mod_context.h"

namespace dravik {

// Starts them. If there is none of that name, or it names none, the terminal shows which there are, and the launcher comes.
void handle_command_line(const RunSettings& settings, const zarn::mods::ModContext& mods);

}
