/*
 * Checks what the command line answers when a game or a mode is missing, unknown or disabled. One
 * game without a ROM and three mods are set up; then each case passes its arguments through the
 * reader and the handler and compares the whole error output. None of the cases may start a game.
 */
#include "app/game_choice.h"

#include "runtime/games.h"
#include "runtime/start.h"
#include "tests/mods/mod_folder.h"

using testing::internal::CaptureStderr, testing::internal::GetCapturedStderr;

TEST(GameChoice, TellsWhichGamesAndModesThereAre)
{
    zarn::register_game({.game_id = "dravik.n64.us", .display_name = "Dravik", .mod_game_id = "dravik"});
    const ModFolder folder;
    folder.add_mod("arena", R"("custom_gamemode": true)");
    folder.add_mod("closed", R"("custom_gamemode": true, "enabled_by_default": false)");
    // Has no custom_gamemode, so it must not be listed as a mode, and asking for it counts as
    // unknown.
    folder.add_mod("cars");
    const auto mods = ModFolder::start();

    const std::string games = "\"dravik\" (Dravik) (No ROM)\n",
                      modes = "\"arena\" (Mod arena)\n\"closed\" (Mod closed) (Disabled)\n",
                      no_game = "No argument was specified for the game. Possible options are:\n" + games,
                      no_mode = "No argument was specified for the game mode. ";
    const std::pair<std::vector<std::string>, std::string> cases[] = {
        {{"--game"}, no_game},
        {{"--game", "chess"}, "Game \"chess\" is not available. Possible options are:\n" + games},
        {{"--game-mode"}, no_mode + "The game must be specified first to show the options.\n"},
        {{"--game-mode", "arena"}, ""},
        {{"--game", "dravik", "--game-mode"}, no_mode + "Possible options are:\n" + modes},
        {{"--game", "dravik", "--game-mode", "cars"}, "Game mode \"cars\" is not available. Possible options are:\n" + modes},
        {{"--game", "dravik", "--game-mode", "closed"},
         "Game mode \"closed\" is disabled. Please enable it on the mods menu first.\n"
         "Game mode \"closed\" is not available. Possible options are:\n" +
             modes},
    };
    for (const auto& [arguments, answer] : cases) {
        // Started anew for each case, so that an answer holds nothing from the one before.
        CaptureStderr();
        handle_command_line(dravik::read_command_line(arguments), *mods);
        EXPECT_EQ(GetCapturedStderr(), answer) << testing::PrintToString(arguments);
        EXPECT_FALSE(zarn::is_game_started());
    }
}
