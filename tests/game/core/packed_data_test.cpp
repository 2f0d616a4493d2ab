#include "game/core/data/heap.h"
#include "game/core/data/packed_data.h"
#include "os/cartridge.h"
#include "tests/game/game.h"

#include <random>

#include <zlib.h>

using namespace game;

static std::vector<u8> deflated(std::vector<u8> bytes, int level, int strategy)
{
    z_stream stream{};
    deflateInit2(&stream, level, Z_DEFLATED, -MAX_WBITS, 8, strategy);
    std::vector<u8> packed(deflateBound(&stream, bytes.size()));
    stream.next_in = bytes.data();
    stream.avail_in = u32(bytes.size());
    stream.next_out = packed.data();
    stream.avail_out = u32(packed.size());
    EXPECT_EQ(deflate(&stream, Z_FINISH), Z_STREAM_END);
    packed.resize(stream.total_out);
    deflateEnd(&stream);
    return packed;
}

static std::vector<u8> read(Ptr<void> place, u32 size)
{
    std::vector<u8> bytes(size);
    for (u32 i = 0; i < size; ++i) bytes[i] = place.as<u8>()[i];
    return bytes;
}

TEST_F(Game, PackedBlocksComeBackAsTheyWere)
{
    std::minstd_rand random_number;
    std::vector<u8> bytes(300'000);
    for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = i % 3 ? u8(random_number() % 7) : bytes[i / 2];

    const struct {
        int level, strategy;
    } ways[] = {{0, Z_DEFAULT_STRATEGY}, {1, Z_DEFAULT_STRATEGY}, {9, Z_DEFAULT_STRATEGY}, {9, Z_FIXED}};
    for (const auto& way : ways) {
        const std::vector<u8> packed = deflated(bytes, way.level, way.strategy);
        miravon::cartridge = packed;
        const Ptr<void> place{free_memory + 3};
        EXPECT_EQ(rom_load_inflate(0x10000000, place), bytes.size());
        EXPECT_TRUE(read(place, u32(bytes.size())) == bytes) << way.level;
    }
    miravon::cartridge = {};
}

TEST_F(Game, DamagedDataStayInTheirBlock)
{
    Global<u32>(0x80000318) = 0x800000;
    init_heap_mutex(50, 10);
    const Ptr<void> block = heap_alloc(nullptr, 1000), neighbour = heap_alloc(nullptr, 1000);
    const std::vector<u8> before = read(neighbour, 1000);
    const Ptr<u8> packed{free_memory};

    const struct {
        u32 size, cut, inflated;
    } cases[] = {{1000, 0, 1000}, {1024, 0, 1024}, {1025, 0, 0}, {100'000, 0, 0}, {1000, 10, 0}};
    for (const auto& expected : cases) {
        std::minstd_rand random_number;
        std::vector<u8> bytes(expected.size);
        for (u8& byte : bytes) byte = u8(random_number());
        const std::vector<u8> data = deflated(bytes, 9, Z_DEFAULT_STRATEGY);
        write_bytes(packed, data);
        EXPECT_EQ(inflate_memory(packed, u32(data.size()) - expected.cut, block), expected.inflated) << expected.size;
        EXPECT_TRUE(read(neighbour, 1000) == before) << expected.size;
    }
    EXPECT_EQ(inflate_memory(packed, 0x20000000, block), 0u);

    const std::vector<u8> too_long = deflated(std::vector<u8>(2000), 9, Z_DEFAULT_STRATEGY);
    miravon::cartridge = too_long;
    EXPECT_EXIT(rom_load_inflate(0, block), testing::ExitedWithCode(1), "The cartridge's data at 0x00000000 are damaged");
    miravon::cartridge = {};
}

TEST_F(Game, FilesRepeatWhatTheyHaveHad)
{
    create_queue(cartridge_reads, Ptr<Message>(0x8002F160), 8);
    const struct {
        std::vector<u8> packed;
        const char* text;
    } cases[] = {
        {{0, 0, 0}, ""},
        {{0x01, 'a', 0x00, 0x01, 0, 0}, "aaa"},
        {{0x01, 'a', 0x0F, 0x01, 0, 0}, "aaaaaaaaaaaaaaaaaa"},
        {{0x07, 'a', 'b', 'c', 0x03, 0x03, 0, 0}, "abcabcab"},
        {{0xFF, '1', '2', '3', '4', '5', '6', '7', '8', 0x01, '9', 0, 0}, "123456789"},
        {{0xFF, '1', '2', '3', '4', '5', '6', '7', '8'}, "12345678"},  // what lies behind the cartridge's end is 0
    };
    for (const auto& expected : cases) {
        miravon::cartridge = expected.packed;
        const u32 size = rom_load_lzss(0, first_text);
        first_text[size] = 0;
        EXPECT_EQ(get(first_text), expected.text);
    }

    std::vector<u8> far(1, 0xFF);
    for (int i = 0; i < 4096; ++i) {
        far.push_back(u8('a' + i % 23));
        if (i % 8 == 7) far.push_back(i == 4095 ? 0 : 0xFF);
    }
    far.insert(far.end(), {0xF3, 0xFF, 0, 0});  // five bytes from 4095 back
    miravon::cartridge = far;
    EXPECT_EQ(rom_load_lzss(0, first_text), 4101u);
    EXPECT_EQ(get(first_text).substr(4096), "bcdef");
    miravon::cartridge = {};
}
