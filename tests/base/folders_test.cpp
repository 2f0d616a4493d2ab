#include "base/folders.h"

#include "tests/folder.h"

#include <gtest/gtest.h>

#include <sys/stat.h>

using namespace base;

TEST(Folders, FollowThePlayersChoice)
{
    const TestFolder folder;
    const Path before = std::filesystem::current_path();
    std::filesystem::current_path(folder.path);
    setenv("HOME", "/home/player", 1);
    for (const auto& [choice, expected] : {std::pair("", "/home/player/.local/share/DravikZarned"),
                                           {"relative", "/home/player/.local/share/DravikZarned"},
                                           {"/data", "/data/DravikZarned"}}) {
        setenv("XDG_DATA_HOME", choice, 1);
        EXPECT_EQ(default_data_folder(), expected);
    }
    std::filesystem::create_directory("portable.txt");
    EXPECT_EQ(default_data_folder(), folder.path);
    std::filesystem::current_path(before);
}

TEST(Folders, AreAlsoClaimedFromOthersWhoShareThem)
{
    const TestFolder folder;
    const mode_t before = umask(S_IWOTH);
    EXPECT_TRUE(claim_folder(folder.path));
    umask(before);
    const auto allowed = std::filesystem::status(folder.path / "lock").permissions();
    EXPECT_EQ(allowed, std::filesystem::perms(0664));
}
