#include "app/game_entry.h"

#include "expected_cartridge.h"
#include "game/sections.h"

namespace dravik {

const zarn::GameEntry game_entry{
    .game_id = "dravik.n64.us",
    .display_name = "Dravik",
    .mod_game_id = "dravik",
    .internal_name = expected_cartridge::name,
    .rom_hash = expected_cartridge::hash,
    .entrypoint_address = 0x80000400,
    .decompress_code = game::decompress_game_code,
};

}
