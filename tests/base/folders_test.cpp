#include "base/folders.h"

#include "tests/folder.h"

#include <gtest/gtest.h>

#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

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

    // Earlier versions let only its owner write it. Who can't save there disturbs nobody.
    std::filesystem::permissions(folder.path / "lock", std::filesystem::perms(0444));
    for (const auto& [mode, may_play] : {std::pair(0555, true), {0777, false}}) {
        std::filesystem::permissions(folder.path, std::filesystem::perms(mode));
        const pid_t other = fork();
        if (other == 0)  // by a path that needs no rights to the folders above
            _exit(chdir(folder.path.c_str()) != 0 || (geteuid() == 0 && setuid(1) != 0) ? 2 : claim_folder("."));
        int status = -1;
        waitpid(other, &status, 0);
        EXPECT_EQ(WEXITSTATUS(status), may_play);
    }
}
