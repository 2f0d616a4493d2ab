#include "app/game_entry.h"
#include "base/folders.h"
#include "game/sections.h"
#include "runtime/discovery.h"

int main()
{
    game::register_sections();
    base::data_folder = base::default_data_folder();
    zarn::register_game(dravik::game_entry);
    zarn::check_all_stored_roms();
    if (!zarn::is_rom_valid(dravik::game_entry.game_id) && zarn::find_rom(dravik::game_entry)) zarn::check_all_stored_roms();
}
