/*
 * Keeps the registered games and the set of those whose image is known to be good, and moves
 * images between the player's files, the data folder and the console. select_rom finds an image in
 * an offered file, turns it big-endian, asks the game whether it is right and stores it with its
 * hash. Later starts compare the stored bytes with that hash instead of asking the game again. The
 * registry has no lock, so games are registered before other threads look at it; the set of valid
 * ones has its own.
 */
#include "runtime/games.h"

#include "base/errors.h"
#include "base/folders.h"
#include "base/log.h"
#include "os/cartridge.h"
#include "runtime/archives.h"
#include "runtime/image.h"

#include <algorithm>
#include <mutex>
#include <set>

namespace zarn {

using base::Path;

static std::map<std::string, GameEntry> registry;

static std::mutex valid_roms_mutex;
static std::set<std::string> valid_roms;

void register_game(const GameEntry& game)
{
    if (game.display_name.empty()) base::fail("Game display name was not set.");
    registry.try_emplace(game.game_id, game);
}

const std::map<std::string, GameEntry>& games() { return registry; }

// A view, not a copy: it lasts only as long as the characters behind it stay where they are.
static std::span<const u8> bytes_of(std::string_view image)
{
    return {reinterpret_cast<const u8*>(image.data()), image.size()};
}

static const char* text_of(RomValidationError error)
{
    switch (error) {
    case RomValidationError::Valid: return "";
    case RomValidationError::OpenFailed: return "Failed to open ROM file.";
    case RomValidationError::InvalidFile: return "This is not a valid ROM file.";
    case RomValidationError::WrongGame:
        return "This ROM is not the correct game, or not its version for the USA.\n"
               "This program requires the NTSC-U N64 version of the game.";
    case RomValidationError::UnknownError: break;
    }
    return "An unknown error has occurred.";
}

// For an unknown error the reason stands alone, as the general text would add nothing. Otherwise
// the general text comes first and the reason on the next line.
std::string describe(const RomAnswer& answer)
{
    if (answer.reason.empty()) return text_of(answer.error);
    if (answer.error == RomValidationError::UnknownError) return answer.reason;
    return text_of(answer.error) + ("\n" + answer.reason);
}

static Path stored_rom(const GameEntry& game) { return base::data_folder / (game.game_id + ".z64"); }
static Path stored_hash(const GameEntry& game) { return base::data_folder / (game.game_id + ".hash"); }
static std::string hash_line(std::string_view image) { return std::to_string(hash(image)) + "\n"; }

// The game is told before the lock is taken, so its callback may itself call is_rom_valid. When
// other threads see the id as valid, the callback has already returned.
static void note_valid(const GameEntry& game)
{
    game.image_is_known();
    const std::lock_guard lock(valid_roms_mutex);
    valid_roms.insert(game.game_id);
}

// The hash comes last. Until it is written, the old one names the old image, which is still there as the backup.
static RomAnswer store(const GameEntry& game, const std::string& image)
{
    // Never destroyed, so a thread that is still storing while the program ends doesn't meet a
    // dead mutex.
    static std::mutex& mutex = *new std::mutex;  // the player may bring one while another is being found
    const std::lock_guard lock(mutex);
    std::error_code error;
    std::filesystem::create_directories(base::data_folder, error);
    // Leaves a file alone that already has this content. After the first error it does nothing
    // more, so a hash is never written for an image that couldn't be.
    const auto write = [&](const Path& path, const std::string& content) {
        if (!error && base::read_file(path) != content) error = base::write_file_safely(path, content).error;
    };
    write(stored_rom(game), image);
    write(stored_hash(game), hash_line(image));
    if (error)
        return {RomValidationError::UnknownError,
                "The ROM can't be stored in " + base::data_folder.string() + ": " + error.message()};
    note_valid(game);
    return {RomValidationError::Valid};
}

RomAnswer select_rom(const Path& path, const std::string& game_id, const std::stop_token& stop)
{
    const auto game = registry.find(game_id);
    if (game == registry.end()) return {RomValidationError::UnknownError};

    std::error_code error;
    // When the size can't be had, the read below fails in its turn and supplies the reason.
    if (std::filesystem::file_size(path, error) > largest_archive && !error) return {RomValidationError::InvalidFile};
    std::optional<std::string> content = base::read_file(path, error);
    if (!content) return {RomValidationError::OpenFailed, path.string() + ": " + error.message()};
    if (content->empty()) return {RomValidationError::OpenFailed};

    RomAnswer answer{RomValidationError::InvalidFile};
    // What isn't an image leaves the answer as it was: in an archive with another game's image and
    // then a text file, it remains WrongGame. True means that the image is right, even if storing
    // it failed; the answer carries that failure.
    const auto take = [&](std::string image) {
        if (!is_image(image) || image.size() > largest_image) return false;
        // Both checks below read big-endian bytes. As the hash is taken afterwards too, the same
        // cartridge is stored alike whichever byte order the file had.
        make_big_endian(image);
        const bool is_right = !is_demonstration(image) && game->second.is_right_image(bytes_of(image));
        answer = is_right ? store(game->second, image) : RomAnswer{RomValidationError::WrongGame};
        return is_right;
    };
    find_images(std::move(*content), take, stop);
    return answer;
}

// As it was stored. When storing another one failed half way, that is the backup.
static std::optional<std::string> read_stored_rom(const GameEntry& game)
{
    // Without a hash file this is empty and equals no image's line, so an image alone doesn't
    // count as stored.
    const std::optional<std::string> expected = base::read_file(stored_hash(game));
    for (const Path& path : {stored_rom(game), base::backup_of(stored_rom(game))})
        if (auto image = base::read_file(path); image && hash_line(*image) == expected) return image;
    return {};
}

// With a hash beside it the image has changed since it was stored. Without, another installation has left it, or the player has put
// it there.
static void take_over(const GameEntry& game)
{
    const Path path = stored_rom(game);
    std::error_code error;
    // Stays so when there is a hash file: the image has already failed to match it, and the game
    // isn't asked.
    RomAnswer answer{RomValidationError::InvalidFile};
    if (!base::read_file(path, error)) answer = {RomValidationError::OpenFailed, path.string() + ": " + error.message()};
    else if (!base::read_file(stored_hash(game))) answer = select_rom(path, game.game_id);

    if (answer.error == RomValidationError::Valid) return base::log("[rom] %s was put there by somebody else", path.c_str());
    // A reason means that reading or storing failed, which says nothing against the image, so the
    // file stays where it is. An empty file gives no reason and is set aside like a wrong one.
    if (!answer.reason.empty()) return base::report_error(describe(answer));
    const Path kept = base::put_aside(path);
    std::filesystem::remove(stored_hash(game), error);  // so that any right one counts that is put there now
    base::report_error("The stored ROM is damaged or another game's. It is kept as " + kept.string() +
                       ".\nThe program looks for another one. If it finds none, choose \"Load ROM\".");
}

void check_all_stored_roms()
{
    std::error_code ignored;
    // A game with neither a good image nor a file in its place is passed over in silence, as at a
    // first start.
    for (const auto& [id, game] : registry)
        if (read_stored_rom(game)) note_valid(game);
        else if (std::filesystem::exists(stored_rom(game), ignored)) take_over(game);
}

bool is_rom_valid(const std::string& game_id)
{
    const std::lock_guard lock(valid_roms_mutex);
    return valid_roms.contains(game_id);
}

bool load_stored_rom(const std::string& game_id)
{
    const auto game = registry.find(game_id);
    if (game == registry.end()) return false;
    // Checks the hash again instead of relying on valid_roms, because the file may have changed
    // since.
    std::optional<std::string> image = read_stored_rom(game->second);
    if (image) set_rom_image(std::move(*image));
    return image.has_value();
}

bool load_demonstration()
{
    std::optional<std::string> image = base::read_file(base::program_folder() / demonstration_file);
    if (image) set_rom_image(std::move(*image));
    return image.has_value();
}

void set_rom_image(std::string image)
{
    // Owns the bytes that the console's view points to. The view is set anew after each move, and
    // those taken from the earlier image end with it.
    static std::string current;
    current = std::move(image);
    miravon::cartridge = bytes_of(current);
}

}
