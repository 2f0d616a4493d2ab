// The games that the program runs, and the player's cartridge image of each.
#pragma once

#include "base/files.h"
#include "runtime/saves.h"

#include <map>
#include <stop_token>
#include <vector>

namespace zarn {

using namespace guest;

struct GameEntry {
    std::string game_id;           // names the stored image
    std::string display_name;      // for the player
    std::string mod_game_id = {};  // for mods; empty when the game takes none
    u32 entrypoint_address = 0;

    // Nobody knows the right image's hash, so the game looks at all that it knows of it. Images are big-endian.
    bool (*is_right_image)(std::span<const u8> image) = nullptr;

    // Inflates the game's code for whoever reads or changes it.
    std::vector<u8> (*decompress_code)(std::span<const u8> image) = nullptr;

    // Told when the player's image of it is there, by whichever thread has found it.
    void (*image_is_known)() = [] {};

    SaveType save_type = SaveType::None;
    u8 pak_ports = 0b1111;            // a bit for each controller that takes a pak
    std::string_view thumbnail = {};  // a DDS or PNG file beside the game's name, where the player chooses among its modes

    HostFunction* on_init = nullptr;          // once its first code is in the memory, before any mod's
    HostFunction* on_thread_start = nullptr;  // on each of its threads, before what that runs
};

// Before the program starts. An id that is taken stays with its first game.
void register_game(const GameEntry& game);
const std::map<std::string, GameEntry>& games();

enum class RomValidationError { Valid, OpenFailed, InvalidFile, WrongGame, UnknownError };

struct RomAnswer {
    RomValidationError error;
    std::string reason = {};  // when it is the PC that failed
};
std::string describe(const RomAnswer& answer);  // for the player

// Checks a file that the player offers, which may be an archive, and stores the game's image from it. After a refusal
// everything is as it was. Who is told to stop gives any answer.
RomAnswer select_rom(const base::Path& path, const std::string& game_id, const std::stop_token& stop = {});

// Reads the stored images, and sets aside what has changed since. One that nobody here has stored comes from another installation
// or from the player: it counts from then on if it is right.
void check_all_stored_roms();
bool is_rom_valid(const std::string& game_id);  // stored, as far as that has been checked; from any thread

// Each puts an image into the console. False when it can't be read or has changed.
bool load_stored_rom(const std::string& game_id);
bool load_demonstration();
inline constexpr char demonstration_file[] = "demonstration.z64";  // beside the program
void set_rom_image(std::string image);

}
