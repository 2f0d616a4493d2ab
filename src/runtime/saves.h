// Where a game saves. Its cartridge has no memory for that, so all of it goes to the controller paks in one folder.
#pragma once

#include "base/files.h"

namespace zarn {

// At the start of a game, before its threads run.
void start_saves(const base::Path& folder, const std::string& game_id);

// Lets a mod's saves lie apart: the paks are those beside the save file, which itself is left to the mod.
// The name may have folders in it, parted by slashes of either kind, or be empty.
void change_save_file(const std::string& mod_id, std::string name);
base::Path get_save_file_path();

}
