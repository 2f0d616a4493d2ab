#include "base/files.h"

#include "base/errors.h"
#include "base/save_writer.h"
#include "tests/folder.h"

#include <gtest/gtest.h>

#include <fstream>
#include <thread>

#include <csignal>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace base;

// As on many drives that are shared with Windows: the player may write there, but not change permissions.
extern "C" int fchmod(int /*file*/, mode_t /*mode*/) noexcept
{
    errno = EPERM;
    return -1;
}

namespace {

class Files : public testing::Test {
    const TestFolder own;

protected:
    const Path& folder = own.path;
    const Path file = folder / "options.json";

    std::string contents()
    {
        std::string all;
        for (const char* suffix : {"", ".bak", ".temp"}) all += read_file(with_suffix(file, suffix)).value_or("-") + ' ';
        return all;
    }
};

}

TEST_F(Files, KeepTheVersionBefore)
{
    EXPECT_TRUE(write_file_safely(file, "one"));
    EXPECT_EQ(contents(), "one - - ");
    EXPECT_TRUE(write_file_safely(file, "two"));
    EXPECT_EQ(contents(), "two one - ");

    const auto is_sound = [](const std::string& text) { return text == "one"; };
    EXPECT_EQ(read_document(file, is_sound), "one");
    std::filesystem::remove(file);
    EXPECT_EQ(read_document(file, is_sound), "one");
    EXPECT_FALSE(read_document(folder / "missing", is_sound));
    std::error_code error;
    EXPECT_FALSE(read_file(folder, error));
    EXPECT_EQ(error, std::errc::is_a_directory);
}

TEST_F(Files, ReplaceWhatALinkNamesAndKeepItsPermissions)
{
    std::ofstream(folder / "real") << "one";
    std::filesystem::permissions(folder / "real", std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
    std::filesystem::create_symlink("real", file);
    EXPECT_TRUE(write_file_safely(file, "two"));
    EXPECT_TRUE(std::filesystem::is_symlink(file));
    EXPECT_EQ(read_file(folder / "real"), "two");
    EXPECT_EQ(int(std::filesystem::status(folder / "real").permissions()), 0600);
}

TEST_F(Files, LeaveLinksAsTheyAre)
{
    std::filesystem::create_directory(folder / "elsewhere");
    std::filesystem::create_symlink("elsewhere/link", file);
    std::filesystem::create_symlink("real", folder / "elsewhere/link");  // which isn't there yet
    EXPECT_TRUE(write_file_safely(file, "one") && write_file_safely(file, "two"));
    EXPECT_EQ(read_document(file, [](const std::string& text) { return text != "two"; }), "one");
    EXPECT_EQ(put_aside(file), folder / "elsewhere/real.damaged");
    EXPECT_TRUE(write_file_safely(file, "three"));
    EXPECT_EQ(read_file(put_aside(file)), "three");
    EXPECT_EQ(read_file(folder / "elsewhere/real.damaged"), "two");
    EXPECT_TRUE(std::filesystem::is_symlink(file));

    std::filesystem::create_symlink("loop", folder / "loop");
    EXPECT_EQ(write_file_safely(folder / "loop", "x").error, std::errc::too_many_symbolic_link_levels);
}

TEST_F(Files, StayWholeWhenTheDiskIsFull)
{
    ASSERT_TRUE(write_file_safely(file, "one"));
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit small{1000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_EQ(write_file_safely(file, std::string(2000, 'x')).error, std::errc::file_too_large);
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_EQ(contents(), "one - - ");
    EXPECT_FALSE(write_file_safely(folder / "missing" / "file", "x"));
}

// Whoever reads after a crash finds one whole version.
TEST_F(Files, SurviveTheWritersDeath)
{
    const std::string versions[] = {std::string(300000, 'a'), std::string(200000, 'b')};
    ASSERT_TRUE(write_file_safely(file, versions[0]));
    for (int round = 0; round < 30; ++round) {
        const pid_t writer = fork();
        if (writer == 0)
            for (int i = 0;; ++i)
                if (!write_file_safely(file, versions[i % 2])) _exit(1);
        usleep(useconds_t(500 + 331 * round));
        kill(writer, SIGKILL);
        waitpid(writer, nullptr, 0);
        const auto content = read_file(file);
        ASSERT_TRUE(content == versions[0] || content == versions[1]) << round;
    }
}

// However slow the disk is.
TEST(Saves, AreWholeWhenTheProgramHasEnded)
{
    const SharedFolder folder;
    const Path game = folder.path / "game", settings = folder.path / "settings";
    const std::string content(32 << 20, 'x');
    const auto save_game = [&] {
        save_later(game, [&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(1500));
            return content;
        });
        end_program(0);
    };
    const auto save_settings = [&] {
        std::thread([&] { std::ignore = write_file_safely(settings, content); }).detach();
        while (!exists(with_suffix(settings, ".temp")) && !exists(settings)) std::this_thread::yield();
        end_program(0);
    };
    EXPECT_EXIT(save_game(), testing::ExitedWithCode(0), "");
    EXPECT_EXIT(save_settings(), testing::ExitedWithCode(0), "");
    for (const Path& path : {game, settings}) EXPECT_TRUE(read_file(path) == content) << path;
}

TEST(Names, NeverLeaveTheirFolder)
{
    for (const std::string name : {"", ".", "..", "a/b", "/a", "a\\b", "../a"}) EXPECT_FALSE(is_plain_name(name)) << name;
    EXPECT_FALSE(is_plain_name(std::string("a\0b", 3)));
    for (const std::string name : {"a", "a.b", "..a", "Track 1"}) EXPECT_TRUE(is_plain_name(name)) << name;
}
