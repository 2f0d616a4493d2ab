/*
 * Checks how a game's ROM is recognized, stored, loaded again and searched for, with made-up
 * images in real files. Each test works in a temporary folder, where shell commands prepare the
 * files; it then calls the functions for selecting, finding, loading or checking and looks at
 * their results, their messages and data/test.z64. The registered game knows its image by
 * begins_right(), which compares only a part of it with the right one, so some tests can pass off
 * a changed image as the game's own.
 */
#include "runtime/games.h"

#include "base/errors.h"
#include "base/folders.h"
#include "os/cartridge.h"
#include "runtime/discovery.h"
#include "runtime/image.h"
#include "tests/folder.h"
#include "tests/shown_errors.h"

#include <gmock/gmock.h>

#include <cstring>
#include <fstream>
#include <random>

using namespace zarn;
using enum RomValidationError;

// Gives 1 MiB with random bytes from 0x40 up to an eighth of the size, 0x20000, and zeros after
// them. The same seed gives the same bytes, so "Test Demonstration" with seed 1 differs from the
// right image in its name only. Random bytes hardly pack, which keeps packed images above the
// 100000 bytes at which some files below are cut off.
static std::string make_image(const std::string& name, u32 seed)
{
    std::string image = "\x80\x37\x12\x40" + std::string((1 << 20) - 4, 0);
    std::minstd_rand random(seed);
    for (std::size_t i = 0x40; i < image.size() / 8; ++i) image[i] = char(random() >> 8);
    // Replaces just as many bytes as the name has, so the image keeps its size.
    return image.replace(0x20, name.size(), name);
}

// The game's own image, and another's, which may be another version of it. What the header says tells nothing.
static const std::string right = make_image("Any name", 1), other = make_image("Test", 2);

// As with the real game, not every byte of an image can be checked.
static bool begins_right(std::span<const u8> image)
{
    constexpr std::size_t start = 0x40, end = 0x2000;
    // The size is tested first, or a short image would be read past its end. Bytes outside 0x40 to
    // 0x2000 may differ unnoticed.
    return image.size() >= end && std::memcmp(&image[start], &right[start], end - start) == 0;
}

// Every test has a folder of its own as its working folder, with the images in it.
class Games : public testing::Test {
    const TestFolder folder;
    // Taken when the fixture is built, before SetUp() changes the working folder. TearDown() goes
    // back there before the members, and the temporary folder with them, are destroyed.
    const base::Path before = std::filesystem::current_path();

protected:
    const std::string id = "test";

    void SetUp() override
    {
        register_game({id, "Test", "", 0, begins_right});
        std::filesystem::current_path(folder.path);
        base::data_folder = folder.path / "data";
        write("right", right);
        write("other", other);
        write("demonstration", make_image("Test Demonstration", 1));
    }
    void TearDown() override { std::filesystem::current_path(before); }

    static void write(const base::Path& path, const std::string& content)
    {
        if (path.has_parent_path()) std::filesystem::create_directories(path.parent_path());
        std::ofstream(path, std::ios::binary) << content;
    }
    // The shell creates log before the command starts, so a command can pack it beside the image
    // as a file that is no ROM. Of several commands in a row, only the last one's status is
    // checked.
    static void run(const std::string& command)
    {
        ASSERT_EQ(std::system(("(" + command + ") > log 2>&1").c_str()), 0) << command;
    }
    // A missing file counts as not stored, since cmp fails then too.
    static bool is_stored() { return std::system("cmp -s right data/test.z64") == 0; }
};

// The system's own tools pack the image and swap its bytes.
TEST_F(Games, AreTakenFromFilesOfEveryForm)
{
    // Some entries hinge on their numbers. The byte changed at 900000 lies among the zeros, out of
    // sight of begins_right(), so only the archive's checksum can give it away; the four bytes at
    // size minus 8 are the gzip checksum itself. The 43 parts of 6 MiB are tiny when packed but
    // unpack to 258 MiB. A file of 4095 bytes isn't taken for an image at all, while one of 4096
    // is looked at and refused as the wrong game.
    const std::pair<const char*, RomValidationError> files[] = {
        {"cp right file", Valid},
        {"dd if=right of=file conv=swab", Valid},
        {"objcopy -I binary -O binary --reverse-bytes=4 right file", Valid},
        {"objcopy -I binary -O binary --reverse-bytes=4 right words; zip file.zip log words; mv file.zip file", Valid},
        {"7z a file.7z log other right; mv file.7z file", Valid},
        {"tar cf file log right", Valid},
        {"gzip -c right > file", Valid},
        {"xz -1 -c right > file", Valid},
        {"tar cz log right > file", Valid},
        {"tar cJ log right > file", Valid},
        {"zip -r - log right | gzip > file", Valid},

        {"cp other file", WrongGame},
        {"cp demonstration file", WrongGame},
        {"zip file.zip other; mv file.zip file", WrongGame},
        {"zip inner.zip right; zip file.zip inner.zip; mv file.zip file", InvalidFile},
        {"gzip -c right | gzip > file", InvalidFile},
        {"gzip -c right > file; printf 1234 | dd of=file bs=1 seek=$(($(stat -c %s file) - 8)) conv=notrunc", InvalidFile},
        {"zip -0 file.zip right; mv file.zip file; printf x | dd of=file bs=1 seek=900000 conv=notrunc", InvalidFile},
        {"7z a -mx0 file.7z right; mv file.7z file; printf x | dd of=file bs=1 seek=900000 conv=notrunc", InvalidFile},
        {"gzip -c right | head -c 100000 > file", InvalidFile},
        {"xz -0 -c right | head -c 100000 > file", InvalidFile},
        {"7z a file.7z right; head -c 100000 file.7z > file", InvalidFile},
        {"zip file.zip right; head -c 100000 file.zip > file", InvalidFile},
        {"head -c 6M /dev/zero | xz -0 > part; for i in $(seq 43); do cat part; done > file", InvalidFile},
        {"cp right file; truncate -s 65M file", InvalidFile},
        {"cp right file; truncate -s 257M file", InvalidFile},
        {"head -c 4095 right > short; tar cf file short", InvalidFile},
        {"head -c 4096 right > enough; tar cf file enough", WrongGame},
        {"head -c 3 right > file", InvalidFile},
        {"true > file", OpenFailed},
        {"true", OpenFailed},
        {"mkdir file", OpenFailed},
    };
    for (const auto& [command, expected] : files) {
        // With the data folder gone, is_stored() tells only what this round's command led to.
        run("rm -rf file file.* data");
        run(command);
        EXPECT_EQ(int(select_rom("file", id).error), int(expected)) << command;
        EXPECT_EQ(is_stored(), expected == Valid) << command;
    }
    EXPECT_EQ(select_rom("right", "unknown").error, UnknownError);
}

TEST_F(Games, KeepTheirStoredImageUntilItIsWrong)
{
    const ShownErrors errors;
    const auto is_inserted = [](const std::string& image) {
        // The cartridge is compared as u8, while a char such as 0x80 may be negative, so it is
        // converted first.
        return std::ranges::equal(miravon::cartridge, image, {}, {}, [](char byte) { return u8(byte); });
    };
    EXPECT_FALSE(load_stored_rom(id));
    ASSERT_EQ(select_rom("right", id).error, Valid);
    EXPECT_EQ(select_rom("other", id).error, WrongGame);
    // The refused image in between must have left the stored one alone.
    EXPECT_TRUE(is_rom_valid(id) && load_stored_rom(id) && is_inserted(right));

    // Storing fails half way.
    const std::string changed = right.substr(0, right.size() - 1) + "x";
    // Only the last byte differs, which begins_right() doesn't look at, so this image is accepted
    // and gets as far as being stored.
    write("changed", changed);
    // A folder with a file in it takes the name of the temporary hash, so the hash can't be
    // written there.
    run("mkdir data/test.hash.temp; touch data/test.hash.temp/file");
    EXPECT_EQ(select_rom("changed", id).error, UnknownError);
    EXPECT_TRUE(load_stored_rom(id) && is_inserted(right));
    EXPECT_EQ(errors.text, "");

    // The load above succeeded with this backup in place. Without it no good image is left, and
    // the failed load must not disturb the one that is inserted.
    run("rm data/test.z64.bak");
    EXPECT_FALSE(load_stored_rom(id));
    EXPECT_TRUE(is_inserted(right));
}

TEST_F(Games, TellWhyTheyCantBeStored)
{
    const ShownErrors errors;
    // A plain file stands where the data folder should be, so the image is found but has no place
    // to go.
    run("touch data; cp right 1.z64");
    EXPECT_FALSE(find_rom(games().at(id)));
    EXPECT_EQ(errors.text, "The ROM can't be stored in " + base::data_folder.string() + ": Not a directory");
}

TEST_F(Games, AreFoundWherePlayersKeepThem)
{
    const base::Path home = std::filesystem::current_path() / "home";
    // Points the search at a home folder inside the test's own. With XDG_CONFIG_HOME unset, the
    // list of user folders is read from .config there.
    setenv("HOME", home.c_str(), 1);
    unsetenv("XDG_CONFIG_HOME");
    // The desktop entry names the home folder itself, which must not cause it to be searched:
    // home/1.z64 below stays unfound.
    write("home/.config/user-dirs.dirs", "# Folders\nXDG_DESKTOP_DIR=\"$HOME/\"\nXDG_DOWNLOAD_DIR=\"$HOME/Loads\"\n");
    const GameEntry& game = games().at(id);
    const std::string refused = " is not and doesn't hold the USA ROM (error 3)\n",
                      nothing = "[rom] no ROM found in 0 candidate(s); waiting for Load ROM\n",
                      one = "[rom] no ROM found in 1 candidate(s); waiting for Load ROM\n";

    // Files stay from step to step. Those of the second are left out for different reasons: too
    // deep, directly in home, a link, another extension, or 1000000 bytes instead of 1048576.
    // 4.zip is opened once and then remembered as refused, until a new file time or a changed line
    // in refused_roms.txt has it opened again.
    const std::pair<const char*, std::string> steps[] = {
        {"mkdir data roms home/Loads home/Loads/a home/Loads/a/b deep", nothing},
        {"cp right deep/1.z64; cp right home/Loads/a/b/1.z64; cp right home/1.z64; ln -s $PWD/right link.z64; cp right 1.bin;"
         "head -c 1000000 right > 3.z64",
         nothing},
        {"zip home/Loads/4.zip other", "[rom] home/Loads/4.zip" + refused + one},
        {"true", one},
        {"touch -d yesterday home/Loads/4.zip", "[rom] home/Loads/4.zip" + refused + one},
        {"sed -i '1s/$/ of old/' data/refused_roms.txt", "[rom] home/Loads/4.zip" + refused + one},
        {"zip home/Loads/a/5.ZIP right", "[rom] found the ROM at home/Loads/a/5.ZIP\n"},
        {"dd if=right of=home/Loads/a/6.V64 conv=swab", "[rom] found the ROM at home/Loads/a/6.V64\n"},
        {"cp right roms/7.z64", "[rom] found the ROM at roms/7.z64\n"},
    };
    const std::string here = std::filesystem::current_path().string() + "/";
    for (const auto& [command, expected] : steps) {
        run(command);
        testing::internal::CaptureStderr();
        const bool found = find_rom(game);
        std::string told = testing::internal::GetCapturedStderr();
        // Takes the temporary folder out of each path in the messages, as its name differs from
        // run to run.
        for (std::size_t at; (at = told.find(here)) != told.npos;) told.erase(at, here.size());
        EXPECT_EQ(told, expected) << command;
        // A ROM counts as found only if it has also been stored.
        EXPECT_TRUE(found == is_stored()) << command;
    }
}

// They are large, so nobody waits for one that is no longer wanted.
TEST_F(Games, AreSearchedForUntilToldToStop)
{
    setenv("HOME", std::filesystem::current_path().c_str(), 1);
    run("gzip -c right > 1.gz");
    std::stop_source stop;
    // The stop is requested before the search begins, so nothing is unpacked or stored and not
    // even the data folder appears.
    stop.request_stop();
    EXPECT_FALSE(find_rom(games().at(id), stop.get_token()));
    EXPECT_FALSE(std::filesystem::exists("data"));
}

// Another installation has left them, or the player has put them there. What has changed since it was stored counts no more.
TEST_F(Games, CountWhoeverStoredThem)
{
    const std::string refused = "The stored ROM is damaged or another game's. It is kept as ",
                      hope = ".\nThe program looks for another one. If it finds none, choose \"Load ROM\".";
    // The first entry has no hash, so the swapped image is accepted and its bytes are put in
    // order. The second is the right image, but a hash that doesn't fit is enough to refuse it. An
    // empty file is refused too, while the last entry has no file and so gives no error.
    const std::pair<const char*, std::string> files[] = {
        {"dd if=right of=data/test.z64 conv=swab", ""},
        {"cp right data/test.z64; echo 1 > data/test.hash", refused},
        {"cp other data/test.z64", refused},
        {"head -c 4100 right > data/test.z64; echo 1 > data/test.hash", refused},
        {"true > data/test.z64", refused},
        {"true", ""},
    };
    for (const auto& [command, error] : files) {
        run("rm -rf data; mkdir data");
        run(command);
        // Read before the check, which may move the file away or write it anew.
        const auto put_there = base::read_file("data/test.z64");
        const ShownErrors errors;
        check_all_stored_roms();
        EXPECT_EQ(errors.text, error.empty() ? "" : error + (base::data_folder / "test.z64.damaged").string() + hope)
            << command;
        EXPECT_EQ(load_stored_rom(id), is_stored()) << command;
        EXPECT_EQ(is_stored(), put_there && error.empty()) << command;
        EXPECT_EQ(base::read_file("data/test.z64.damaged").has_value(), !error.empty()) << command;

        // A hash of 1 that outlived the refusal would get this good image refused like the second
        // entry, so this shows that a refusal leaves nothing in the way.
        run("cp right data/test.z64");
        check_all_stored_roms();
        EXPECT_TRUE(load_stored_rom(id)) << "after " << command;
    }
}
