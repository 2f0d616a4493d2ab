// What the busiest battle costs: four views at 60 pictures a second, with every pool in use.

#include "bench/game.h"
#include "bench/report.h"
#include "bench/work.h"
#include "game/battle/shots/casings.h"
#include "game/battle/shots/shot_looks.h"
#include "game/core/game_state.h"

using namespace game;
using namespace battle;

// Mode, track and teams are set before ask_for_race, which requests the loading state as its last
// step. Player n gets team n, so no two fighters share one.
static void ask_for_battle()
{
    race_mode = RaceMode::Battle;
    selected_track = first_battle_track;
    for (s32 player = 0; player < most_fighters; ++player) car_teams[player] = player;
    ask_for_race(most_fighters);
}

// All fire as often as there is room for a shot, and nobody is ever wrecked.
static void fight(s32 frame)
{
    constexpr s8 arsenal[] = {weapon::machine_gun, weapon::rocket,  weapon::machine_gun, weapon::missile,   weapon::machine_gun,
                              weapon::cannon,      weapon::grenade, weapon::machine_gun, weapon::shock_wave};
    // The weapon changes every three frames and each car starts two places further on: car 0
    // begins with the machine gun at index 0, car 3 with the grenade at index 6.
    for (PlayerRecord& player : fighters()) {
        player.weapon = arsenal[u32(frame / 3 + 2 * player.car) % std::size(arsenal)];
        player.ammunition = 10;
        player.cooldown = 0;
        player.health = 30000;
        player.battle_flags = battle_shielded | battle_shield_grows;
        player.input->input.pressed |= player.input->air_steering;
    }
}

// Walks the pool's active list. The first field of each record holds the address of the next, and
// null ends the list.
static s32 in_use(const Pool& pool)
{
    s32 count = 0;
    for (Ptr<void> record = pool.active; record; record = *record.as<Ptr<void>>()) ++count;
    return count;
}

// Called through the hook that main sets, while the game runs. Up to frame 120 the work counted is
// thrown away; frames 121 to 600 give the 480 samples behind both averages.
static void follow_frame()
{
    constexpr s32 warming_up = 120, measured = 480;
    static s32 frames = 0, flying = 0;
    if (state_flags == state_start_screen) ask_for_battle();
    if (state_flags != state_race_runs) return;

    fight(frames++);
    if (frames <= warming_up) {
        nanoseconds = 0;
        return;
    }
    flying += in_use(shots);
    if (frames < warming_up + measured) return;
    report("frame of a battle in " + std::to_string(view_count) + " views, " + std::to_string(flying / measured) + " shots",
           double(nanoseconds) / 1e6 / measured, "ms", at_most(3));
    std::_Exit(0);
}

int main()
{
    // The hook has to be in place before run_game, which never returns.
    dravik::reset_rewind_hook = follow_frame;
    count_work();
    BlindHost host;
    run_game(host);
}
