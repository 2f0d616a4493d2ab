/*
 * Checks what the game has loaded in each state and how the front end passes on to a target
 * screen. The states are entered one after the other in the same game, so each step also shows
 * that what the former state needed has been given up. The whole situation is put into one string,
 * which makes a difference readable at once.
 */
#include "game/core/devices/controllers.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/frontend/screens.h"
#include "game/loop/states.h"
#include "game/text/font.h"
#include "tests/game/loaded_game.h"

using namespace game;

// Variables that their files keep to themselves.
const Global<u8[4]> uses_menus{0x80149B64}, stick_acts_as_buttons{0x80149B74};
// If both were set, the situation would name the front end only.
const Global<u8> front_end_loaded{0x8011ED00}, battle_loaded{0x8011ED04};

// What is loaded: files, fonts and an overlay; then whose controllers feed the menus, and whose sticks act as buttons.
static std::string situation()
{
    std::string result;
    int fonts = 0;
    for (u8 id = 0; id < 184; ++id) {
        const bool loaded = bool(resource_find(id, Storage::Any));
        // These 32 files are counted rather than listed. Two belong to each font, so 26 loaded
        // files give "13 fonts".
        if (id >= 22 && id < 54) fonts += loaded;
        else if (loaded) result += std::to_string(id) + ' ';
    }
    result += std::to_string(fonts / 2) + " fonts " +
              (front_end_loaded ? "front end"
               : battle_loaded  ? "battle"
                                : "nothing") +
              ' ';
    // One digit for each port: "1100" means that the first two controllers feed the menus.
    for (const u8 flag : uses_menus) result += char('0' + flag);
    result += ' ';
    for (const u8 flag : stick_acts_as_buttons) result += char('0' + flag);
    return result;
}

TEST_F(LoadedGame, StatesHaveWhatTheyNeed)
{
    use(select_font, select_font_locked);
    player_count = 2;
    // The order matters, since each step starts with what the last one left loaded. Only the
    // profiles and the car setup listen to both players; race loading and the race turn the
    // stick's buttons off.
    const struct {
        u32 state;
        const char* situation;
        u8 restart = 0;
    } steps[] = {
        {state_boot_screen, "0 54 58 59 0 fonts front end 1000 1111"},
        {state_profiles, "0 54 58 59 0 fonts front end 1100 1111"},
        {state_car_setup, "0 54 56 58 59 0 fonts front end 1100 1111"},
        {state_race_options, "0 54 58 59 60 0 fonts front end 1000 1111"},
        {state_series, "0 54 57 58 59 0 fonts front end 1000 1111"},
        {state_series | state_main_menu, "0 54 58 59 0 fonts front end 1000 1111"},
        {0x20000000, "0 55 0 fonts front end 1000 1111"},
        {state_main_menu, "0 54 58 59 0 fonts front end 1000 1111"},
        {state_race_load, "0 13 fonts battle 1000 0000"},
        {state_race_end, "0 13 fonts battle 1000 1111"},
        {state_race_load, "0 13 fonts battle 1000 0000", 1},
        {0x10000000, "0 13 fonts battle 1000 0000"},
        {state_start_screen, "0 54 58 59 0 fonts front end 1000 1111"},
        {state_demo_race, "0 0 fonts battle 1000 1111"},
    };
    for (const auto& step : steps) {
        // The flag has to be set before the update, which enters the requested state at once.
        race_restart_flag = step.restart;
        request_game_state(step.state);
        update_game_mode();
        EXPECT_EQ(situation(), step.situation) << std::hex << step.state;
    }
}

TEST_F(LoadedGame, FrontEndPassesToItsTarget)
{
    // The start state as target stands for no target. A target further on is requested and kept,
    // and one that has been reached is cleared.
    const struct {
        u32 target, state, requested, target_afterwards;
    } cases[] = {
        {state_start, state_start_screen, 0, state_start},
        {state_main_menu, state_start_screen, state_main_menu, state_main_menu},
        {state_start_screen, state_start_screen, 0, state_start},
    };
    for (const auto& expected : cases) {
        target_screen_flags = expected.target;
        state_flags = expected.state;
        // Cleared so that a request found afterwards can only come from this call.
        requested_state_flags = 0;
        EXPECT_EQ(frontend::is_passed(state_main_menu), expected.requested != 0);
        EXPECT_TRUE(requested_state_flags == expected.requested && target_screen_flags == expected.target_afterwards);
    }
}
