// What a game saves: the memory that its cartridge may have for it, and the folder of its controller paks.
#pragma once

#include "base/files.h"
#include "guest/routine.h"

namespace zarn {

using namespace guest;

enum class SaveType : u32 { None, Eeprom4k, Eeprom16k, Sram, Flashram, Any };

// At the start of a game, before its threads run.
void start_saves(const base::Path& folder, const std::string& game_id, SaveType type);

// Lets a mod's saves lie apart. Names that are none for a file change nothing.
void change_save_file(const std::string& mod_id, const std::string& name);
base::Path get_save_file_path();

// The save memory. Behind its end there is nothing: reads give zeros, writes are lost.
void save_write_bytes(Ptr<u8> source, u32 offset, u32 count);
void save_read_bytes(Ptr<u8> destination, u32 offset, u32 count);

}
