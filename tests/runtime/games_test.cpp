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

static std::string make_image(const std::string& name, u32 seed)
{
    std::string image = "\x80\x37\x12\x40" + std::string((1 << 20) - 4, 0);
    std::minstd_rand random(seed);
    for (std::size_t i = 0x40; i < image.size() / 8; ++i) image[i] = char(random() >> 8);
    return image.replace(0x20, name.size(), name);
}

// The game's own image, another version of it, and another game's.
static const std::string right = make_image("Test", 1), version = make_image("Test", 2), other = make_image("Other", 3);

// As with the real game, not every byte of an image can be checked.
static bool begins_right(std::span<const u8> image)
{
    constexpr std::size_t start = 0x40, end = 0x2000;
    return image.size() >= end && std::memcmp(&image[start], &right[start], end - start) == 0;
}

// Every test has a folder of its own as its working folder, with the images in it.
class Games : public testing::Test {
    const TestFolder folder;
    const base::Path before = std::filesystem::current_path();

protected:
    const std::string id = "test";

    void SetUp() override
    {
        register_game({id, "Test", "", "Test", 0, begins_right});
        std::filesystem::current_path(folder.path);
        base::data_folder = folder.path / "data";
        write("right", right);
        write("version", version);
        write("other", other);
        write("demonstration", make_image("Test Demonstration", 1));
    }
    void TearDown() override { std::filesystem::current_path(before); }

    static void write(const base::Path& path, const std::string& content)
    {
        if (path.has_parent_path()) std::filesystem::create_directories(path.parent_path());
        std::ofstream(path, std::ios::binary) << content;
    }
    static void run(const std::string& command)
    {
        ASSERT_EQ(std::system(("(" + command + ") > log 2>&1").c_str()), 0) << command;
    }
    static bool is_stored() { return std::system("cmp -s right data/test.z64") == 0; }
};

// The system's own tools pack the image and swap its bytes.
TEST_F(Games, AreTakenFromFilesOfEveryForm)
{
    const std::pair<const char*, RomValidationError> files[] = {
        {"cp right file", Valid},
        {"dd if=right of=file conv=swab", Valid},
        {"objcopy -I binary -O binary --reverse-bytes=4 right file", Valid},
        {"objcopy -I binary -O binary --reverse-bytes=4 right words; zip file.zip log words; mv file.zip file", Valid},
        {"7z a file.7z log other version right; mv file.7z file", Valid},
        {"tar cf file log right", Valid},
        {"gzip -c right > file", Valid},
        {"xz -1 -c right > file", Valid},
        {"tar cz log right > file", Valid},
        {"tar cJ log right > file", Valid},
        {"zip -r - log right | gzip > file", Valid},

        {"cp version file", WrongVersion},
        {"cp demonstration file", WrongVersion},
        {"cp other file", WrongGame},
        {"zip file.zip other; mv file.zip file", WrongGame},
        {"zip file.zip version other; mv file.zip file", WrongVersion},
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
        {"head -c 4096 right > enough; tar cf file enough", WrongVersion},
        {"head -c 3 right > file", InvalidFile},
        {"true > file", OpenFailed},
        {"true", OpenFailed},
        {"mkdir file", OpenFailed},
    };
    for (const auto& [command, expected] : files) {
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
        return std::ranges::equal(miravon::cartridge, image, {}, {}, [](char byte) { return u8(byte); });
    };
    EXPECT_FALSE(load_stored_rom(id));
    ASSERT_EQ(select_rom("right", id).error, Valid);
    EXPECT_EQ(select_rom("version", id).error, WrongVersion);
    EXPECT_TRUE(is_rom_valid(id) && load_stored_rom(id) && is_inserted(right));

    // Storing fails half way.
    const std::string changed = right.substr(0, right.size() - 1) + "x";
    write("changed", changed);
    run("mkdir data/test.hash.temp; touch data/test.hash.temp/file");
    EXPECT_EQ(select_rom("changed", id).error, UnknownError);
    EXPECT_TRUE(load_stored_rom(id) && is_inserted(right));
    EXPECT_EQ(errors.text, "");

    run("rm data/test.z64.bak");
    EXPECT_FALSE(load_stored_rom(id));
    EXPECT_THAT(errors.text, testing::HasSubstr("The stored ROM is damaged"));
    EXPECT_TRUE(base::read_file("data/test.z64.damaged") == changed);
    EXPECT_TRUE(is_inserted(right));
}

TEST_F(Games, TellWhyTheyCantBeStored)
{
    const ShownErrors errors;
    run("touch data; cp right 1.z64");
    EXPECT_FALSE(find_rom(games().at(id)));
    EXPECT_EQ(errors.text, "The ROM can't be stored in " + base::data_folder.string() + ": Not a directory");
}

TEST_F(Games, AreFoundWherePlayersKeepThem)
{
    const base::Path home = std::filesystem::current_path() / "home";
    setenv("HOME", home.c_str(), 1);
    unsetenv("XDG_CONFIG_HOME");
    write("home/.config/user-dirs.dirs", "# Folders\nXDG_DESKTOP_DIR=\"$HOME/\"\nXDG_DOWNLOAD_DIR=\"$HOME/Loads\"\n");
    const GameEntry& game = games().at(id);
    const std::string none = "[rom] no ROM found in ";

    const struct {
        const char *command, *last_line;
    } steps[] = {
        {"mkdir roms home/Loads home/Loads/a home/Loads/a/b deep", "[rom] no ROM found in 0 candidate(s)"},
        {"cp right deep/1.z64; cp right home/Loads/a/b/1.z64; cp right home/1.z64; ln -s $PWD/right link.z64; cp right 1.bin;"
         "cp other 2.z64; cp demonstration 8.z64; head -c 1000000 right > 3.z64",
         "[rom] no ROM found in 0 candidate(s)"},
        {"cp version 4.z64", "4.z64 is not and doesn't hold the USA ROM (error 5)\n[rom] no ROM found in 1 candidate(s)"},
        {"zip home/Loads/a/5.ZIP right", "home/Loads/a/5.ZIP\n"},
        {"dd if=right of=home/Loads/a/6.V64 conv=swab", "home/Loads/a/6.V64\n"},
        {"cp right roms/7.z64", "roms/7.z64\n"},
    };
    for (const auto& [command, last_line] : steps) {
        run(command);
        testing::internal::CaptureStderr();
        const bool found = find_rom(game);
        EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr(last_line));
        EXPECT_TRUE(found == is_stored()) << command;
    }
}
