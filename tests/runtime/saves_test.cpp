/*
 * Checks where the save of a game or mod is placed and what the player is told when that place
 * can't be made. start_saves sets the base folder, and change_save_file then moves both the save
 * file and the pak folder into the mod's own folder.
 */
#include "runtime/saves.h"

#include "os/paks.h"
#include "tests/folder.h"
#include "tests/shown_errors.h"

#include <fstream>

#include <gtest/gtest.h>

using namespace zarn;

// The player's own paks lie beside these folders, where no mod plays on them by a slip in a name.
TEST(Saves, OfAModLieInAFolderOfItsOwn)
{
    const TestFolder folder;
    const base::Path saves = folder.path / "saves";
    // Backslashes separate folders just as slashes do. A name that climbs out with \"..\" or
    // starts at the root falls back to the file of the empty name. A bare \"..\" is harmless,
    // because the ending makes it the ordinary file name \"...bin\".
    const std::pair<const char*, base::Path> cases[] = {
        {"one", "mod/one.bin"},
        {"", "mod/.bin"},
        {"hard/one", "mod/hard/one.bin"},
        {"hard\\one", "mod/hard/one.bin"},
        {"hard/", "mod/hard/.bin"},
        {"../game", "mod/.bin"},
        {"a\\..\\..\\game", "mod/.bin"},
        {"/tmp/game", "mod/.bin"},
        {"..", "mod/...bin"},
    };
    for (const auto& [name, place] : cases) {
        // Starting again puts the pak folder back to the base, so no case depends on the one
        // before.
        start_saves(saves, "game");
        EXPECT_EQ(miravon::pak_folder, saves);
        change_save_file("mod", name);
        EXPECT_EQ(get_save_file_path(), saves / place) << name;
        EXPECT_EQ(miravon::pak_folder, (saves / place).parent_path()) << name;
        EXPECT_TRUE(is_directory(miravon::pak_folder)) << name;
    }
}

TEST(Saves, TellThePlayerThatNothingCanBeSaved)
{
    const TestFolder folder;
    const ShownErrors errors;
    // An ordinary file takes the name that the folder needs, which makes its creation fail.
    std::ofstream(folder.path / "saves") << "no folder";
    start_saves(folder.path / "saves", "game");
    EXPECT_NE(errors.text.find("can't be created, so the game can't save"), errors.text.npos);
}
