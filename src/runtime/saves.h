// Where a game saves: its controller paks lie in one folder, with the file of its cartridge's own memory if it has any.
#pragma once

#include "os/save_memory.h"

namespace zarn {

using miravon::SaveType;

// At the start of a game, before its threads run.
void start_saves(const base::Path& folder, const std::string& game_id, SaveType type = SaveType::None);

// Lets a mod's saves lie apart: the paks are those beside the save file, which itself is left to the mod.
// The name may have folders in it, parted by slashes of either kind, or be empty.
void change_save_file(const std::string& mod_id, std::string name);
base::Path get_save_file_path();

}
