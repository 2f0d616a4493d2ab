// A battle from its start on, frame by frame.

#include "game/battle/looks.h"
#include "game/battle/powers.h"
#include "game/battle/shots/casings.h"
#include "game/battle/shots/firing.h"
#include "game/battle/shots/mounts.h"
#include "game/battle/shots/shot_looks.h"
#include "game/battle/shots/trails.h"
#include "game/battle/spawners.h"
#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/race/upwards.h"
#include "game/vehicle/upwards.h"

#include <algorithm>

namespace game::battle {

GAME_ROUTINE(0x803908D0, void, start_mode6_race)()
{
    reset_shots();
    reset_shot_looks();
    reset_casings();
    find_looks();
    forget_shields();
    setup_effect_pools();
}

// While a race runs, what a car shows must leave the scene. At its start the numbers of the nodes are those of an old one.
GAME_ROUTINE(0x8038CA24, void, reset_player_mode_fields)(s16 number)
{
    PlayerRecord& player = players[number];
    if (state_flags & state_race_runs) {
        clear_mount(number);
        switch_shield_off(player);
    }
    forget_mount(number);
    drop_weapon(number);
    player.battle_flags = 0;
    player.fade_state = fade_none;
    player.flash_frames = 0;
    player.charge_state = mine_none;
}

GAME_ROUTINE(0x8038FCE0, void, update_mode6_race)()
{
    update_casings();
    for (PlayerRecord& player : fighters()) {
        if (player.battle_flags) update_player_shield(player.battle_flags, player, cars[player.car], player.car);
        update_weapon(player);
    }
    if (begun_console_frames() > 0) clear_impacts();
    update_mode6_shots();
    update_mode6_trails();
}

GAME_ROUTINE(0x80390F60, void, update_mode6_pickups)()
{
    update_pickup_spawner_4();
    update_pickup_spawner_3();
    for (s32 number = 0; number < player_count; ++number) {
        PlayerRecord& player = players[number];
        if (player.battle_flags & battle_translucent) fade(player);
        // The first goes at once, or the muzzle would flare up for two of them.
        const s32 frames = player.flash_frames == frames_of_flash ? 1 : begun_console_frames();
        player.flash_frames = std::max(player.flash_frames - frames, 0);
    }
    update_translucency_spawner();
}

}
