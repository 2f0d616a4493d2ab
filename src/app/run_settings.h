// What the command line asks for.
#pragma once

#include "app/host/scripts.h"
#include "audio/sound_options.h"
#include "base/files.h"
#include "diagnostics/options.h"

namespace dravik {

struct RunSettings {
    bool boot = false;                           // starts the game at once
    std::optional<std::string> game, game_mode;  // the same, by their ids; empty for who names none
    bool show_console = false;                   // keeps messages off the log file
    s32 player_limit = 0;                        // so many ports have a player, whatever is plugged in
    s32 window_width = 1600, window_height = 1200;
    SoundOptions sound;
    DiagnosticOptions diagnostics;
    Script input;              // holds the players' controllers
    std::vector<Script> pads;  // each holds a controller of its own
    base::Path rom;            // what the player offers as the cartridge
};

// An option that is unknown, or lacks its values, is told and does nothing. What is no option names the ROM.
RunSettings read_command_line(const std::vector<std::string>& arguments);

}
