#include "runtime/games.h"

#include "base/errors.h"
#include "base/folders.h"
#include "os/cartridge.h"
#include "runtime/archives.h"
#include "runtime/image.h"

#include <algorithm>
#include <set>

namespace zarn {

using base::Path;

static std::map<std::string, GameEntry> registry;
static std::set<std::string> valid_roms;

void register_game(const GameEntry& game)
{
    if (game.display_name.empty()) base::fail("Game display name was not set.\n");
    registry.try_emplace(game.game_id, game);
}

const std::map<std::string, GameEntry>& games() { return registry; }

const char* describe(RomValidationError error)
{
    switch (error) {
    case RomValidationError::Valid: return "";
    case RomValidationError::OpenFailed: return "Failed to open ROM file.";
    case RomValidationError::InvalidFile: return "This is not a valid ROM file.";
    case RomValidationError::WrongGame: return "This ROM is not the correct game.";
    case RomValidationError::WrongVersion:
        return "This ROM is the correct game, but the wrong version.\n"
               "This project requires the NTSC-U N64 version of the game.";
    case RomValidationError::UnknownError: break;
    }
    return "An unknown error has occurred.";
}

static Path stored_rom(const GameEntry& game) { return base::data_folder / (game.game_id + ".z64"); }

static RomValidationError store(const GameEntry& game, const std::string& image)
{
    std::error_code error;
    std::filesystem::create_directories(base::data_folder, error);
    return base::write_file_safely(stored_rom(game), image) ? RomValidationError::Valid : RomValidationError::UnknownError;
}

static RomValidationError check_and_store(const GameEntry& game, std::string image)
{
    if (!is_image(image) || image.size() > largest_image) return RomValidationError::InvalidFile;
    make_big_endian(image);
    if (hash(image) == game.rom_hash) return store(game, image);
    return internal_name(image).starts_with(game.internal_name) ? RomValidationError::WrongVersion
                                                                : RomValidationError::WrongGame;
}

RomValidationError select_rom(const Path& path, const std::string& game_id)
{
    const auto game = registry.find(game_id);
    if (game == registry.end()) return RomValidationError::UnknownError;

    std::error_code error;
    if (std::filesystem::file_size(path, error) > largest_archive && !error) return RomValidationError::InvalidFile;
    std::optional<std::string> content = base::read_file(path);
    if (!content || content->empty()) return RomValidationError::OpenFailed;

    // Of several images, the one that comes closest tells what is wrong.
    auto result = RomValidationError::InvalidFile;
    find_images(std::move(*content), [&](std::string image) {
        const RomValidationError found = check_and_store(game->second, std::move(image));
        result = found == RomValidationError::Valid ? found : std::max(result, found);
        return found == RomValidationError::Valid;
    });
    return result;
}

static std::optional<std::string> read_stored_rom(const GameEntry& game)
{
    const Path path = stored_rom(game);
    std::optional<std::string> image = base::read_file(path);
    if (!image || hash(*image) == game.rom_hash) return image;
    // It may be the only copy of another version that the program was built for before.
    std::error_code error;
    std::filesystem::rename(path, base::with_suffix(path, ".bak"), error);
    if (error) base::report_error("Failed to set " + path.string() + " aside: " + error.message());
    return {};
}

void check_all_stored_roms()
{
    for (const auto& [id, game] : registry)
        if (read_stored_rom(game)) valid_roms.insert(id);
}

bool is_rom_valid(const std::string& game_id) { return valid_roms.contains(game_id); }

bool load_stored_rom(const std::string& game_id)
{
    const auto game = registry.find(game_id);
    if (game == registry.end()) return false;
    std::optional<std::string> image = read_stored_rom(game->second);
    if (image) set_rom_image(std::move(*image));
    return image.has_value();
}

void set_rom_image(std::string image)
{
    static std::string current;
    current = std::move(image);
    miravon::cartridge = {reinterpret_cast<const u8*>(current.data()), current.size()};
}

}
