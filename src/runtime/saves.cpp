#include "runtime/saves.h"

#include "base/errors.h"
#include "os/paks.h"

#include <algorithm>

namespace zarn {

// Only game threads come here, one at a time, and before them the thread that starts the game.
static base::Path saves_folder, save_file;
static SaveType save_type;

static void choose(const base::Path& path)
{
    const base::Path folder = path.parent_path();
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (error)
        base::report_error("The folder " + folder.string() + " can't be created, so the game can't save: " + error.message());
    save_file = path;
    miravon::pak_folder = folder;
    miravon::use_save_file(path, save_type);
}

void start_saves(const base::Path& folder, const std::string& game_id, SaveType type)
{
    saves_folder = folder;
    save_type = type;
    choose(saves_folder / (game_id + ".bin"));
}

// A name that leads out of the mod's folder counts as none: the player's own paks are never what the mod meant.
void change_save_file(const std::string& mod_id, std::string name)
{
    std::ranges::replace(name, '\\', '/');
    const base::Path place = name + ".bin";
    const bool leads_out = place.is_absolute() || std::ranges::count(place, "..");
    choose(saves_folder / mod_id / (leads_out ? ".bin" : place));
}

base::Path get_save_file_path() { return save_file; }

}
