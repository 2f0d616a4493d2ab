// As much of the game's beginnings as is known. The cartridge's own code also makes the guests' profiles here.

#include "game/loop/setup.h"
#include "game/core/settings.h"
#include "game/saves/paks.h"
#include "game/sound/system.h"

namespace game {

GAME_STAND_IN(0x800CDEEC, void, init_race_globals)()
{
    for (u8 i = 0; i < setting_count; ++i) settings[i] = default_setting_value(Setting(i));
    clear_list(open_profiles, true);
    clear_list(open_ghosts, true);
    for (u32 i = 0; i < player_inputs.size(); ++i) player_inputs[i].car = player_inputs[i].profile = i;
}

GAME_STAND_IN(0x800DE45C, void, init_audio_settings)()
{
    sound_post_volume_fade(f32(setting(Setting::MusicVolume)) / 10, 0, 1, 0);
    sound_post_volume_fade(f32(setting(Setting::EffectVolume)) / 10, 0, 0, 1);
}

}
