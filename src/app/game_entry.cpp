#include "app/game_entry.h"

#include "game/sections.h"
#include "settings/settings.h"

namespace dravik {

const zarn::GameEntry game_entry{
    .game_id = "dravik.n64.us",
    .display_name = "Dravik",
    .mod_game_id = "dravik",
    .entrypoint_address = 0x80000400,
    .is_right_image = game::is_game_cartridge,
    .decompress_code = game::decompress_game_code,
    .image_is_known = update_scene_availability,
};

}
