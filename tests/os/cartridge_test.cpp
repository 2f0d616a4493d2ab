#include "os/cartridge.h"

#include "tests/system.h"

#include <numeric>
#include <vector>

using namespace miravon;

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
        cartridge = {};
        System::TearDown();
    }
};

TEST_F(CartridgeReads, BytesArriveInTheirOrderWithAMessage)
{
    const Ptr<MessageQueue> queue{free_memory};
    const Ptr<u8> memory{free_memory + 0x100};
    const struct {
        u32 offset, place, size;
    } copies[] = {{0, 0, 100}, {1, 0, 9}, {3, 5, 3}, {2, 2, 33}, {7, 1, 0}, {90, 3, 30}, {97, 4, 8}, {0x0FFFFFFF, 0, 8}};
    for (const auto& [offset, place, size] : copies) {
        for (s32 i = 0; i < 140; ++i) memory[i] = 0xEE;
        create_queue(*queue, Ptr<Message>(free_memory + 0x20), 1);
        EXPECT_EQ(osPiStartDma(nullptr, 0, dma_read, 0xB0000000 + offset, memory + place, size, queue), 0);
        EXPECT_EQ(try_receive(*queue), Message(nullptr));
        for (u32 i = 0; i < 140; ++i) {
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

TEST_F(CartridgeReads, SingleWords)
{
    const Ptr<u32> word{free_memory};
    EXPECT_TRUE(osPiReadIo(0xB0000040, word) == 0 && *word == 0x41424344);
    EXPECT_TRUE(osPiReadIo(0xB0000000 + 98, word) == 0 && *word == 0x63640000);
    EXPECT_TRUE(osPiReadIo(0xA4600000, word) == 0 && *word == 0x63640000);
}
