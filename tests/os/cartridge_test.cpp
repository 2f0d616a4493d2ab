/*
 * Checks what the game gets when it copies from the cartridge, reads single words of it, or reads
 * and writes its save memory. The fixture provides a cartridge of 100 bytes with the values 1 to
 * 100, so a wrong offset shows in the value that arrives. Transfers report their end through a
 * queue in the game's memory, which is made anew before each one so that an earlier message can't
 * pass for the current one.
 */
#include "os/cartridge.h"

#include "base/save_writer.h"
#include "os/save_memory.h"
#include "tests/folder.h"
#include "tests/system.h"

#include <fstream>
#include <numeric>
#include <vector>

using namespace miravon;
using namespace std::chrono_literals;

class CartridgeReads : public System {
protected:
    std::vector<u8> image = std::vector<u8>(100);

    void SetUp() override
    {
        System::SetUp();
        std::iota(image.begin(), image.end(), u8(1));
        cartridge = image;
    }
    void TearDown() override
    {
        // The cartridge is emptied before the base class cleans up, the reverse of the order in
        // SetUp.
        cartridge = {};
        System::TearDown();
    }
};

TEST_F(CartridgeReads, BytesArriveInTheirOrderWithAMessage)
{
    const Ptr<MessageQueue> queue{free_memory};
    const Ptr<u8> memory{free_memory + 0x100};
    // Beside plain copies, these are an empty one, which still sends its message, two that run
    // over the end of the cartridge, and one that starts far behind it. {97, 4, 8} puts 98, 99 and
    // 100 at places 4 to 6 and zeros at 7 to 11.
    const struct {
        u32 offset, place, size;
    } copies[] = {{0, 0, 100}, {1, 0, 9}, {3, 5, 3}, {2, 2, 33}, {7, 1, 0}, {90, 3, 30}, {97, 4, 8}, {0x0FFFFFFF, 0, 8}};
    for (const auto& [offset, place, size] : copies) {
        for (s32 i = 0; i < 140; ++i) memory[i] = 0xEE;
        create_queue(*queue, Ptr<Message>(free_memory + 0x20), 1);
        EXPECT_EQ(osPiStartDma(nullptr, 0, dma_read, 0xB0000000 + offset, memory + place, size, queue), 0);
        EXPECT_EQ(try_receive(*queue), Message(nullptr));
        for (u32 i = 0; i < 140; ++i) {
            // This wraps around for bytes before place, which is why expected looks at i first.
            const u32 from = offset + i - place;
            const u8 expected = i < place || i >= place + size ? 0xEE : from < 100 ? image[from] : 0;
            ASSERT_EQ(memory[i], expected) << offset << " to " << place << ": byte " << i;
        }
    }
}

TEST_F(Console, CartridgeIsNotWritten)
{
    EXPECT_EXIT(osPiStartDma(nullptr, 0, 1, 0, Ptr<void>(free_memory), 4, nullptr), testing::ExitedWithCode(1),
                "ROM DMA write unimplemented");
}

// For a game whose cartridge saves, beside its port's other file.
TEST_F(CartridgeReads, AndWritesReachItsSaveMemory)
{
    constexpr u32 save_memory = 0x08000000, size = 32768;
    const TestFolder folder;
    const base::Path first = folder.path / "first", second = folder.path / "second";
    std::ofstream(first) << "saved before";
    const Ptr<MessageQueue> queue{free_memory};
    // An odd address, so the transfers can't count on aligned memory.
    const Ptr<u8> memory{free_memory + 0x101};
    const auto transfer = [&](u32 address, u32 count, s32 direction) {
        create_queue(*queue, Ptr<Message>(free_memory + 0x20), 1);
        do_dma(queue, memory, address, count, direction);
        return try_receive(*queue).has_value();
    };
    const auto read = [&](u32 offset) {
        EXPECT_TRUE(transfer(save_memory + offset, 5, dma_read));
        std::string text;
        for (s32 i = 0; i < 5; ++i) text += char(memory[i]);
        return text;
    };
    use_save_file(first, SaveType::Sram);
    EXPECT_EQ(read(0), "saved");
    // One byte is the last of the save memory and four lie behind it, which read as zeros.
    EXPECT_EQ(read(size - 1), std::string(5, 0));
    for (s32 i = 0; i < 5; ++i) memory[i] = u8("later"[i]);
    EXPECT_TRUE(transfer(save_memory + 6, 5, 1));
    EXPECT_TRUE(transfer(save_memory + size - 2, 5, 1)) << "what lies behind the end is lost";
    // One byte below the save memory nothing answers, so no message comes.
    EXPECT_FALSE(transfer(0x07FFFFFF, 5, 1));
    use_save_file(second, SaveType::Sram);
    // Besides showing that the second file is separate, this overwrites "later" in the game's
    // memory, so that the next read can't pass on leftovers.
    EXPECT_EQ(read(6), std::string(5, 0));
    use_save_file(first, SaveType::Sram);
    EXPECT_EQ(read(6), "later");

    EXPECT_TRUE(base::finish_saving(10s));
    // "later" replaces places 6 to 10 of "saved before" and leaves its last e. With 12 bytes in
    // front and "la" at the end, size - 14 zeros fill the rest.
    EXPECT_EQ(base::read_file(first), "saved latere" + std::string(size - 14, 0) + "la");
    // It was read but not written, and reading makes no file.
    EXPECT_FALSE(exists(second));
    use_save_file(second, SaveType::Eeprom4k);
    EXPECT_EXIT(transfer(save_memory, 5, dma_read), testing::ExitedWithCode(1),
                "Attempted to use SRAM saving with other save type");
}

TEST_F(CartridgeReads, SingleWords)
{
    const Ptr<u32> word{free_memory};
    // Offset 0x40 is 64, where the image holds 65, or 0x41.
    EXPECT_TRUE(osPiReadIo(0xB0000040, word) == 0 && *word == 0x41424344);
    EXPECT_TRUE(osPiReadIo(0xB0000000 + 98, word) == 0 && *word == 0x63640000);
    // This address isn't in the cartridge. The call succeeds and the word keeps what the read
    // before left in it.
    EXPECT_TRUE(osPiReadIo(0xA4600000, word) == 0 && *word == 0x63640000);
}
