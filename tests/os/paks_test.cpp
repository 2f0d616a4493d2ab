/*
 * Checks the paks that hold a game's files: the calls of the game, the file on the disk behind
 * them, and what becomes of it when it is damaged, can't be written or the program dies. The
 * fixture inserts an empty pak of one bank from a fresh folder, and its helpers wrap the game's
 * calls with records in the game's memory. Changes are saved in the background, so finish_saving
 * has to come before a look at the disk. There, a separate Python reader judges the file, so that
 * a mistake shared by writing and reading here would show.
 */
#include "os/paks.h"

#include "base/save_writer.h"
#include "tests/console.h"
#include "tests/folder.h"
#include "tests/output_of.h"
#include "tests/shown_errors.h"

#include <atomic>
#include <csignal>
#include <fstream>
#include <set>
#include <thread>

using namespace miravon;
using namespace std::chrono_literals;

namespace {

constexpr u32 game_code = 0x44524156;  // "DRAV"
constexpr u16 company_code = 0x3031;

// Lies outside the fixture because the function in pak_banks captures nothing. Tests change the
// size by setting it and inserting the pak again.
s32 banks = 1;

class Paks : public Console {
    const SharedFolder folder;
    const ShownErrors errors;

protected:
    std::string& shown_errors = errors.text;
    const Ptr<OSPfs> pak{free_memory};
    // data comes last because it is large: 7000 pages take 0x1B5800 bytes, which would run over
    // the other records if they followed.
    const Ptr<u8> name{free_memory + 0x100}, extension{free_memory + 0x140}, data{free_memory + 0x1000};
    const Ptr<s32> number{free_memory + 0x180};

    void SetUp() override
    {
        Console::SetUp();
        // Both have to be set before insert, which asks for the number of banks.
        banks = 1;
        pak_banks = [](s32) { return banks; };
        insert(folder.path);
        for (s32 i = 0; i < 4; ++i) extension[i] = 'x';
    }
    void TearDown() override
    {
        // Saving may still be under way, and the folder goes away with the fixture.
        base::finish_saving(1min);
        Console::TearDown();
    }

    // Naming the folder isn't enough: the game's record stays with the old pak until osPfsInitPak
    // looks again.
    s32 insert(const base::Path& folder)
    {
        pak_folder = folder;
        return osPfsInitPak(nullptr, *pak, 0);
    }

    void set_name(char letter)
    {
        for (s32 i = 0; i < 16; ++i) name[i] = letter;
    }
    // The size is in bytes and gets rounded up to whole pages of 256. On success the place in the
    // list is in *number.
    s32 create(char letter, s32 size)
    {
        set_name(letter);
        return osPfsAllocateFile(*pak, company_code, game_code, name, extension, size, *number);
    }
    s32 erase(char letter)
    {
        set_name(letter);
        return osPfsDeleteFile(*pak, company_code, game_code, name, extension);
    }
    s32 write(s32 file, u8 value, s32 offset, s32 size)
    {
        for (s32 i = 0; i < size; ++i) data[i] = value;
        return osPfsReadWriteFile(*pak, file, pak_write, offset, size, data);
    }

    s32 free_bytes()
    {
        // Shows up in the result if the call doesn't set it.
        s32 bytes = -1;
        osPfsFreeBlocks(*pak, bytes);
        return bytes;
    }

    // What a reader that knows only the format finds on the disk.
    static std::string on_disk(const base::Path& file = pak_folder / "controllerpak_1.mpk")
    {
        EXPECT_TRUE(base::finish_saving(1min));
        // The script's path is relative, so the tests have to run from the folder that contains
        // tests.
        return output_of("/usr/bin/python3 tests/os/pak.py \"" + file.string() + '"').str();
    }
};

}

TEST_F(Paks, KeepFilesAsTheConsoleDoes)
{
    // A bank has 128 pages, of which the first 5 hold the pak's own records.
    EXPECT_EQ(free_bytes(), 123 * 256);
    EXPECT_TRUE(std::filesystem::is_empty(pak_folder)) << "nothing has changed yet";

    EXPECT_EQ(create('A', 1), PakOk);
    EXPECT_EQ(create('A', 1), PakFileExists);
    // One byte more than a page, so B takes two pages. With A's one, 120 of 123 stay free, and C
    // would need 121.
    EXPECT_EQ(create('B', 257), PakOk);
    EXPECT_EQ(*number, 1);
    EXPECT_EQ(create('C', 0), PakInvalid);
    EXPECT_EQ(create('C', 121 * 256), PakFull);
    EXPECT_EQ(free_bytes(), 120 * 256);

    EXPECT_EQ(write(1, 3, 480, 32), PakOk);
    EXPECT_EQ(write(1, 3, 224, 64), PakOk);  // across two pages
    EXPECT_EQ(write(1, 3, 0, 0), PakOk);
    // In turn: behind the end, an offset and a size that aren't multiples of 32, a negative offset
    // and size, an unused place, and two places outside the list. In the last, offset and size add
    // up to more than 32 bits with a sign can hold, so a plain check of their sum would see a
    // negative end.
    for (const auto& [file, offset, size] : {std::array{1, 512, 32},
                                             {1, 16, 32},
                                             {1, 0, 40},
                                             {1, -32, 32},
                                             {1, 32, -32},
                                             {2, 0, 32},
                                             {16, 0, 32},
                                             {-1, 0, 32},
                                             {1, 0x7FFFFFE0, 0x7FFFFFE0}})
        EXPECT_EQ(osPfsReadWriteFile(*pak, file, pak_read, offset, size, data), PakInvalid) << file << ' ' << offset;
    EXPECT_EQ(osPfsReadWriteFile(*pak, 1, pak_read, 256, 256, data), PakOk);
    // The read starts at 256, so data[31] is byte 287, the last of the second write, and data[224]
    // is byte 480, the first of the first. What lies between was not written and is zero.
    EXPECT_EQ(data[31] + data[32] + data[223] + data[224], 3 + 0 + 0 + 3);

    const Ptr<OSPfsState> state{free_memory + 0x200};
    EXPECT_EQ(osPfsFileState(*pak, 1, *state), PakOk);
    EXPECT_EQ(state->file_size, 512);
    EXPECT_EQ(state->game_code, game_code);
    EXPECT_EQ(state->game_name[15], 'B');
    EXPECT_EQ(osPfsFileState(*pak, 2, *state), PakInvalid);

    EXPECT_EQ(erase('A'), PakOk);
    EXPECT_EQ(erase('A'), PakInvalid);
    set_name('B');
    EXPECT_EQ(osPfsFindFile(*pak, company_code, game_code, name, extension, *number), PakOk);
    EXPECT_EQ(*number, 1);
    // 288 is the sum of the file's bytes: 32 and 64 of them hold 3. B keeps place 1 although place
    // 0 is free again.
    EXPECT_EQ(on_disk(), "1 DRAV 0x3031 xxxx BBBBBBBBBBBBBBBB 512 288\n123 pages, 121 free\n");
    EXPECT_TRUE(on_disk(pak_folder / "controllerpak_1.mpk.old").starts_with("0 DRAV 0x3031 xxxx AAAA"))
        << "the state before the first deletion";

    // With B these fill all 16 places. The next file fails for want of a place, though 106 pages
    // are free.
    for (char letter = 'a'; letter < 'a' + 15; ++letter) EXPECT_EQ(create(letter, 1), PakOk);
    EXPECT_EQ(create('z', 1), PakListFull);
}

TEST_F(Paks, TellTheGameWhatTheyAre)
{
    EXPECT_EQ(osPfsInitPak(Ptr<MessageQueue>(free_memory + 0x300), *pak, 4), PakMissing);
    EXPECT_EQ(osPfsInitPak(Ptr<MessageQueue>(free_memory + 0x300), *pak, 2), PakOk);
    EXPECT_EQ(pak->status, 1);
    EXPECT_EQ(pak->channel, 2);
    EXPECT_EQ(pak->identity[7], 2);
    EXPECT_EQ(pak->label[0], 0x81);
    // These two count blocks of 32 bytes, so 16 and 24 are the pages 2 and 3, whereas
    // first_data_page counts pages.
    EXPECT_EQ(pak->page_table_copy, 16);
    EXPECT_EQ(pak->file_list, 24);
    EXPECT_EQ(pak->first_data_page, 5);
    EXPECT_EQ(pak->banks, 1);

    banks = 0;  // something else is plugged in
    EXPECT_EQ(osPfsInitPak(nullptr, *pak, 1), PakWrongDevice);
    EXPECT_EQ(pak->status, 0);
    // Something is in the port, which is all this asks, even if it isn't a pak for files.
    EXPECT_EQ(is_pak_present(*pak), PakOk);
}

TEST_F(Paks, ChangeTheirSizeWithTheirFiles)
{
    create('A', 100 * 256);
    write(0, 1, 0, 100 * 256);
    // Copied because inserting the pak again fills the same record.
    const std::vector<u8> identity(std::begin(pak->identity), std::end(pak->identity));
    banks = 62;
    EXPECT_EQ(insert(pak_folder), PakOk);
    EXPECT_TRUE(std::ranges::equal(pak->identity, identity)) << "it is the same pak";
    EXPECT_EQ(on_disk(), "0 DRAV 0x3031 xxxx AAAAAAAAAAAAAAAA 25600 25600\n7748 pages, 7648 free\n");
    // Now 124 pages are in use, one more than a single bank offers, so the pak must keep its 62
    // banks. Without B the remaining 100 fit and it shrinks.
    create('B', 24 * 256);
    banks = 1;
    insert(pak_folder);
    EXPECT_EQ(pak->banks, 62) << "the files don't fit";
    erase('B');
    insert(pak_folder);
    EXPECT_EQ(on_disk(), "0 DRAV 0x3031 xxxx AAAAAAAAAAAAAAAA 25600 25600\n123 pages, 23 free\n");
}

// A game that changes the folder finds in each what it left there.
TEST_F(Paks, BelongToTheirFolder)
{
    // Nothing here creates the second folder; saving has to do it.
    const base::Path first = pak_folder, second = pak_folder / "mod";
    create('A', 256);
    insert(second);
    EXPECT_EQ(free_bytes(), 123 * 256);
    create('B', 512);
    pak_folder = first;
    // 123 less the two pages of B, so the record still belongs to the second folder although
    // pak_folder names the first.
    EXPECT_EQ(free_bytes(), 121 * 256) << "the game hasn't looked at the other one yet";
    insert(first);
    EXPECT_EQ(free_bytes(), 122 * 256);
    EXPECT_TRUE(on_disk(first / "controllerpak_1.mpk").starts_with("0 DRAV 0x3031 xxxx A"));
    EXPECT_TRUE(on_disk(second / "controllerpak_1.mpk").starts_with("0 DRAV 0x3031 xxxx B"));
}

// Files come from other players and programs. The game gets sound ones, and what was there is kept.
TEST_F(Paks, SurviveDamagedFiles)
{
    create('A', 3 * 256);
    create('B', 2 * 256);
    write(1, 1, 0, 512);
    // Called for its wait: the file must be complete before its bytes are taken as the sound
    // example.
    on_disk();
    const std::string sound = *base::read_file(pak_folder / "controllerpak_1.mpk");
    // The table has two bytes for each page, the bank and the page that follows. Page 6 has its
    // entry at 256 + 12, and its second byte normally says 7.
    constexpr std::size_t table = 256, list = 3 * 256;  // A has the pages 5 to 7, B 8 and 9
    const struct {
        const char* what;
        std::size_t place;  // of a changed byte
        u8 value;
        const char* files;  // and their sizes
    } cases[] = {
        {"nothing", table + 2 * 5 + 1, 6, "A768 B512 "},
        {"a loop", table + 2 * 7 + 1, 5, "A768 B512 "},
        {"a bank that isn't there", table + 2 * 6, 1, "A512 B512 "},
        {"a page beyond its bank", table + 2 * 6 + 1, 128, "A512 B512 "},
        {"a free page", table + 2 * 6 + 1, 20, "A768 B512 "},
        {"a page of another file", table + 2 * 6 + 1, 8, "A1024 "},
        {"no first page", list + 7, 0, "B512 "},
        {"another number of banks", 58, 2, ""},
    };
    for (const auto& test : cases) {
        std::string bytes = sound;
        bytes[test.place] = char(test.value);
        const base::Path folder = pak_folder / test.what;
        std::filesystem::create_directory(folder);
        std::ofstream(folder / "controllerpak_1.mpk") << bytes;
        // Put back at the end of the round, or the next folder would be made inside this one.
        const base::Path before = std::exchange(pak_folder, folder);
        shown_errors.clear();
        EXPECT_EQ(insert(folder), PakOk);

        std::string files;
        const Ptr<OSPfsState> state{free_memory + 0x200};
        for (s32 file = 0; file < 16; ++file)
            if (osPfsFileState(*pak, file, *state) == PakOk)
                files += char(state->game_name[0]) + std::to_string(state->file_size) + ' ';
        EXPECT_EQ(files, test.files) << test.what;
        const bool is_sound = bytes == sound;
        EXPECT_EQ(shown_errors.empty(), is_sound) << test.what;
        on_disk();
        // The bytes as they were are kept beside the repaired file, and nothing is put there for a
        // sound one.
        EXPECT_EQ(base::read_file(folder / "controllerpak_1.mpk.damaged"), is_sound ? std::nullopt : std::optional(bytes));
        pak_folder = before;
    }
}

TEST_F(Paks, ComeFromTheirBackupOnlyWhenTheyAreDamaged)
{
    const base::Path first = pak_folder;
    create('A', 256);
    on_disk();
    const std::string sound = *base::read_file(first / "controllerpak_1.mpk");
    for (const bool is_deleted : {false, true}) {
        const base::Path folder = first / std::to_string(is_deleted), link = folder / "controllerpak_1.mpk";
        std::filesystem::create_directory(folder);
        std::filesystem::create_symlink("elsewhere", link);
        // The first write stores a sound pak, the second replaces it with its first 100 bytes, so
        // the file is damaged and its backup is good. Both go through the link to "elsewhere".
        ASSERT_TRUE(base::write_file_safely(link, sound) && base::write_file_safely(link, sound.substr(0, 100)));
        if (is_deleted) std::filesystem::remove(folder / "elsewhere");
        insert(folder);
        // A damaged file is replaced by its backup, which has A and 122 free pages. A deleted one
        // means a new, empty pak with 123, even though the backup is there.
        EXPECT_EQ(free_bytes(), (is_deleted ? 123 : 122) * 256);
        EXPECT_TRUE(base::finish_saving(1min) && std::filesystem::is_symlink(link));
    }
}

TEST_F(Paks, AreSavedBeforeAFatalExit)
{
    // EXPECT_EXIT runs this in a child process, so the file can reach the disk only if fail
    // finishes the saving before it exits.
    const auto save_and_fail = [&] {
        create('A', 256);
        write(0, 1, 0, 256);
        base::fail("It failed %d times", 2);
    };
    EXPECT_EXIT(save_and_fail(), testing::ExitedWithCode(1),
                "It failed 2 times\nExiting with exit status '1'. Function .*, at file .*paks_test.cpp:[0-9]+");
    EXPECT_EQ(on_disk(), "0 DRAV 0x3031 xxxx AAAAAAAAAAAAAAAA 256 256\n123 pages, 122 free\n");
}

TEST_F(Paks, TellThePlayerOnceThatTheyCantBeSaved)
{
    // Static because show_error gets a function without captures, and atomic because the message
    // may come from another thread.
    static std::atomic<int> messages = 0;
    base::show_error = [](const std::string& text, const char*) {
        messages += text.starts_with("Failed to write to the save file.");
    };
    // An ordinary file where the pak's folder should be makes each attempt to save fail.
    std::ofstream(pak_folder / "file") << "x";
    insert(pak_folder / "file");
    for (int i = 0; i < 3; ++i) {
        // The game is told that it worked; the failure goes to the player, once for the three
        // attempts.
        EXPECT_EQ(create(char('A' + i), 32), PakOk);
        EXPECT_FALSE(base::finish_saving(5s));
    }
    // pak_folder names the file that was in the way. With it gone the folder can be made and the
    // waiting changes saved.
    std::filesystem::remove(pak_folder);
    EXPECT_TRUE(base::finish_saving(1min)) << "the program's end tries again";
    EXPECT_TRUE(std::filesystem::exists(pak_folder / "controllerpak_1.mpk"));
    // Allows the message up to five seconds to arrive.
    for (int i = 0; i < 500 && messages == 0; ++i) std::this_thread::sleep_for(10ms);
    EXPECT_EQ(messages, 1);
}

// However it ends, each file is one that the game had written.
TEST_F(Paks, SurviveTheProgramsDeath)
{
    const auto play_until_killed = [&](int milliseconds) {
        std::thread([=] {
            std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
            // SIGKILL can't be caught, so no clean-up or last saving runs.
            std::raise(SIGKILL);
        }).detach();
        banks = 62;
        insert(pak_folder);
        create('A', 7000 * 256);
        // Each round fills A with a single value, so a file mixed from two versions holds two
        // values.
        for (u8 value = 0;; ++value) write(0, value, 0, 7000 * 256);
    };
    const base::Path file = pak_folder / "controllerpak_1.mpk";
    // Each round lives 7 milliseconds longer, so that death comes at different points of the
    // saving. Rounds go on past 12 until a file exists, as the last check needs one.
    for (int round = 0; round < 12 || !std::filesystem::exists(file); ++round) {  // a busy PC saves late
        EXPECT_EXIT(play_until_killed(30 + 7 * round), testing::KilledBySignal(SIGKILL), "");
        const std::string bytes = base::read_file(file).value_or("");
        std::set<char> values;  // one in each bank
        // A bank takes 0x8000 bytes, and 7000 pages reach beyond bank 49, so each of these places
        // belongs to A. In a file cut short, at throws and the test fails.
        for (std::size_t bank = 1; bank < 50 && !bytes.empty(); ++bank) values.insert(bytes.at(bank * 0x8000 + 0x100));
        EXPECT_LE(values.size(), 1) << "two versions in one file";
    }
    EXPECT_TRUE(on_disk(file).ends_with("7748 pages, 748 free\n"));
}
