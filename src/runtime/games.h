// The games that the program runs, and the player's cartridge image of each.
#pragma once

#include "base/files.h"
#include "guest/routine.h"

#include <map>
#include <vector>

namespace zarn {

using namespace guest;

struct GameEntry {
    std::string game_id;        // names the stored image
    std::string display_name;   // for the player
    std::string mod_game_id;    // for mods; empty when the game takes none
    std::string internal_name;  // in the cartridge's header
    u64 rom_hash;               // XXH3 of the whole image, big-endian
    u32 entrypoint_address;

    // Inflates the game's code for whoever reads or changes it.
    std::vector<u8> (*decompress_code)(std::span<const u8> image);
};

// Before the program starts. An id that is taken stays with its first game.
void register_game(const GameEntry& game);
const std::map<std::string, GameEntry>& games();

enum class RomValidationError { Valid, OpenFailed, InvalidFile, WrongGame, WrongVersion = 5, UnknownError };
const char* describe(RomValidationError error);

// Checks a file that the player offers, which may be an archive, and stores the game's image from it.
RomValidationError select_rom(const base::Path& path, const std::string& game_id);

// Reads the stored images again; one with a wrong content is set aside.
void check_all_stored_roms();
bool is_rom_valid(const std::string& game_id);  // as far as it has been checked

// Puts the stored image into the console. False when it can't be read or is not the game's.
bool load_stored_rom(const std::string& game_id);
void set_rom_image(std::string image);

}
