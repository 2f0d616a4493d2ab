#include "game/core/devices/controllers.h"
#include "game/core/game_state.h"
#include "game/core/profiles.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/hooks.h"
#include "game/race/rules.h"
#include "game/vehicle/player.h"
#include "tests/game/loaded_game.h"

using namespace game;

constexpr u32 halfword_rules[] = {0x80152734, 0x80142724};
constexpr u32 byte_rules[] = {0x80152570, 0x80140A04, 0x8013F1D9, 0x8013F1D8, 0x80142726, 0x801543C8,
                              0x80152030, 0x80150EFC, 0x80142760, 0x8015F734, 0x801613A9};

static std::string rules_after_setup()
{
    for (const u32 rule : halfword_rules) *Ptr<s16>(rule) = -1;
    for (const u32 rule : byte_rules) *Ptr<s8>(rule) = -1;
    setup_players();
    std::string result;
    for (const u32 rule : halfword_rules) result += std::to_string(*Ptr<s16>(rule)) + ' ';
    for (const u32 rule : byte_rules) result += std::to_string(*Ptr<s8>(rule)) + ' ';
    return result;
}

// Each setting holds its own number, unless a case says otherwise, and each rule starts as -1.
TEST_F(LoadedGame, SettingsBecomeTheRulesOfTheRace)
{
    const struct {
        s32 mode;
        u32 state;
        s32 players, direction;
        const char* rules;
    } cases[] = {
        {0, state_race_load, 1, 1, "21 22 27 1 0 29 30 23 24 26 31 6 11 "},
        {0, state_race_load, 3, 2, "21 7 27 1 1 29 30 23 24 26 31 6 11 "},
        {0, state_main_menu, 1, 2, "21 22 27 0 0 29 30 23 24 26 31 6 11 "},
        {1, state_race_load, 1, 0, "1 0 27 0 0 29 30 23 24 26 0 6 11 "},
        {2, state_race_load, 1, 2, "3 0 27 0 0 29 0 1 2 0 0 6 11 "},
        {3, state_race_load, 1, 2, "3 5 41 42 0 43 44 1 51 2 52 6 11 "},
        {4, state_race_load, 1, 2, "1 0 0 1 1 0 30 23 0 0 0 0 11 "},
        {5, state_race_load, 1, 2, "1 0 0 1 1 0 0 23 0 0 0 0 0 "},
        {6, state_race_load, 1, 2, "1 0 0 1 1 0 30 23 0 0 0 0 0 "},
        {7, state_race_load, 1, 2, "-1 -1 -1 -1 -1 -1 -1 -1 -1 -1 -1 -1 -1 "},
        {5, state_demo_race, 1, 2, "3 6 0 0 0 0 0 1 2 2 0 -1 -1 "},
    };

    // The race of a series, and the profile of the player who drives it.
    *Ptr<s8>(0x80154628) = 1;
    for (s32 i = 1; i <= 4; ++i) Ptr<u8>(0x801543D8 + 5)[i] = 40 + i;
    const Ptr<Profile> profile{free_memory};
    const ProfileReference reference{free_memory + 0x100};
    const Ptr<Ptr<u8>> block{free_memory + 0x104};
    *reference = profile;
    profile->block = block;
    *block = Ptr<u8>(free_memory + 0x200);
    (*block)[0x6FB] = 51, (*block)[0x6F9] = 52;

    player_inputs[0].save_profile = reference;
    dravik::race_players_setup_hook = [](s32 wished) { return wished - 15; };
    for (const auto& expected : cases) {
        for (u8 i = 0; i < setting_count; ++i) settings[i] = i;
        settings[28] = expected.direction;
        race_mode = RaceMode(expected.mode);
        state_flags = expected.state;
        player_count = expected.players;
        EXPECT_EQ(rules_after_setup(), expected.rules) << expected.mode;
    }
    dravik::race_players_setup_hook = [](s32) { return 0; };
}
