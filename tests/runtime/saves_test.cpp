#include "runtime/saves.h"

#include "os/paks.h"
#include "tests/folder.h"
#include "tests/shown_errors.h"

#include <fstream>

#include <gtest/gtest.h>

using namespace zarn;

TEST(Saves, OfAModLieInAFolderOfItsOwn)
{
    const TestFolder folder;
    start_saves(folder.path / "saves", "game");
    EXPECT_EQ(miravon::pak_folder, folder.path / "saves");
    change_save_file("mod", "one");
    change_save_file("mod", "../../game");
    change_save_file("..", "game");
    EXPECT_EQ(get_save_file_path(), folder.path / "saves/mod/one.bin");
    EXPECT_EQ(miravon::pak_folder, folder.path / "saves/mod");
    EXPECT_TRUE(is_directory(miravon::pak_folder));
}

TEST(Saves, TellThePlayerThatNothingCanBeSaved)
{
    const TestFolder folder;
    const ShownErrors errors;
    std::ofstream(folder.path / "saves") << "no folder";
    start_saves(folder.path / "saves", "game");
    EXPECT_NE(errors.text.find("can't be created, so the game can't save"), errors.text.npos);
}
