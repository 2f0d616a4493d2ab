// The memory that some cartridges have to save in. A file holds all of it.
#pragma once

#include "base/files.h"
#include "guest/routine.h"

namespace miravon {

using namespace guest;

enum class SaveType : u32 { None, Eeprom4k, Eeprom16k, Sram, Flashram, Any };

// Before the game runs, and when another file takes over.
void use_save_file(const base::Path& path, SaveType type);

bool sram_allowed();

// Behind its end there is nothing: reads give zeros, and writes are lost.
void save_read_bytes(Ptr<u8> destination, u32 offset, u32 count);
void save_write_bytes(Ptr<u8> source, u32 offset, u32 count);

}
