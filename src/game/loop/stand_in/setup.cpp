// As much of the game's beginnings as is known. Its twin leaves the same lists, guests and table of ghosts.

#include "game/loop/setup.h"
#include "game/core/data/heap.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/saves/ghosts.h"
#include "game/saves/paks/paks.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/profiles/profile_files.h"
#include "game/saves/profiles/profile_settings.h"
#include "game/sound/pools.h"
#include "game/sound/system.h"

#include <string>

namespace game {

static Ptr<Profile> make_guest()
{
    struct Guest {
        Profile profile;
        Ptr<u8> block_place;
        Small<u8> block[profile_size];
    };
    const Ptr<Guest> guest = heap_alloc(nullptr, sizeof(Guest)).as<Guest>();
    heap_block_ref(guest, false);
    guest->profile.block = address_of(guest->block_place);
    guest->block_place = address_of(guest->block);
    return address_of(guest->profile);
}

static void make_ghost_table()
{
    constexpr s32 count = 2 * circuits * best_ghosts_of_course;
    const Ptr<GhostRecord> records = allocate_records<GhostRecord>(count);
    best_ghosts = allocate_records<Ptr<GhostRecord>>(count);
    for (s32 i = 0; i < count; ++i) best_ghosts[i] = records + i;
    best_ghost_count = expansion_memory_flag ? best_ghosts_of_course : 1;
}

GAME_STAND_IN(0x800CDEEC, void, init_race_globals)()
{
    for (u8 i = 0; i < setting_count; ++i) settings[i] = default_setting_value(Setting(i));
    clear_list(open_profiles, true);
    list_head_init(open_ghosts, true, false);  // in place of a way back its records hold their notes
    make_ghost_table();
    for (s32 i = 0; i < port_count; ++i) {
        player_inputs[i].car = player_inputs[i].profile = i;
        guest_profiles[i] = make_guest();
        init_profile_defaults(address_of(guest_profiles[i]));
        s32 length = 0;
        for (const char letter : "Player " + std::to_string(i + 1)) guest_profiles[i]->name[length++] = letter;
    }
}

GAME_STAND_IN(0x800DE45C, void, init_audio_settings)()
{
    sound_post_volume_fade(f32(setting(Setting::MusicVolume)) / 10, 0, 1, 0);
    sound_post_volume_fade(f32(setting(Setting::EffectVolume)) / 10, 0, 0, 1);
    sound_post_output_setting(setting(Setting::SoundOutput));
}

}
