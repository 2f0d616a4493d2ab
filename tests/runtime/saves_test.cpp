#include "runtime/saves.h"

#include "base/folders.h"
#include "base/save_writer.h"
#include "os/paks.h"
#include "tests/console.h"
#include "tests/folder.h"
#include "tests/shown_errors.h"

#include <fstream>

using namespace zarn;
using namespace std::chrono_literals;

namespace {

class Saves : public Console {
    const TestFolder folder;

protected:
    const Ptr<u8> data{free_memory};

    void SetUp() override
    {
        Console::SetUp();
        base::data_folder = folder.path;
    }
    void TearDown() override
    {
        base::finish_saving(5s);
        Console::TearDown();
    }

    void write(const std::string& text, u32 offset)
    {
        for (std::size_t i = 0; i < text.size(); ++i) data[s64(i)] = u8(text[i]);
        save_write_bytes(data, offset, u32(text.size()));
    }
    std::string read(u32 offset, u32 count)
    {
        save_read_bytes(data, offset, count);
        std::string text;
        for (u32 i = 0; i < count; ++i) text += data[i] ? char(data[i]) : '-';
        return text;
    }
};

}

TEST_F(Saves, LieInAFileForEachNameOfAMod)
{
    start_saves(base::data_folder / "saves", "game", SaveType::Eeprom4k);
    write("own", 0);
    change_save_file("mod", "one");
    EXPECT_EQ(get_save_file_path(), base::data_folder / "saves/mod/one.bin");
    EXPECT_EQ(miravon::pak_folder, base::data_folder / "saves/mod");
    EXPECT_EQ(read(0, 3), "---");
    write("mods", 510);
    EXPECT_EQ(read(508, 6), "--mo--") << "nothing lies behind the end";
    change_save_file("mod", "../../game");
    EXPECT_EQ(read(510, 2), "mo");
    start_saves(base::data_folder / "saves", "game", SaveType::Eeprom4k);
    EXPECT_EQ(read(0, 3), "own");

    EXPECT_TRUE(base::finish_saving(5s));
    EXPECT_EQ(base::read_file(base::data_folder / "saves/game.bin"), "own" + std::string(509, 0));
    EXPECT_EQ(base::read_file(base::data_folder / "saves/mod/one.bin"), std::string(510, 0) + "mo");
}

TEST_F(Saves, SurviveACutFile)
{
    const base::Path file = base::data_folder / "saves/game.bin";
    std::filesystem::create_directory(file.parent_path());
    std::ofstream(file) << "cut";
    std::ofstream(base::with_suffix(file, ".bak")) << std::string(512, 'x');
    start_saves(base::data_folder / "saves", "game", SaveType::Eeprom4k);
    EXPECT_EQ(read(0, 4), "xxxx");
    std::ofstream(base::data_folder / "saves/other.bin") << "cut";
    start_saves(base::data_folder / "saves", "other", SaveType::Eeprom4k);
    EXPECT_EQ(read(0, 4), "cut-");
}

TEST_F(Saves, NeedNoFileWithoutMemory)
{
    start_saves(base::data_folder / "saves", "game", SaveType::None);
    write("x", 0);
    EXPECT_EQ(read(0, 1), "-");
    EXPECT_TRUE(base::finish_saving(5s));
    EXPECT_TRUE(std::filesystem::is_empty(base::data_folder / "saves"));
}

TEST_F(Saves, TellThePlayerThatNothingCanBeSaved)
{
    const ShownErrors errors;
    std::ofstream(base::data_folder / "saves") << "no folder";
    start_saves(base::data_folder / "saves", "game", SaveType::None);
    EXPECT_NE(errors.text.find("can't be created, so the game can't save"), errors.text.npos);
}
