#include "base/files.h"
#include "cartridge/image.h"
#include "game/sections.h"
#include "tests/game/game.h"
#include "tests/output_of.h"

#include <zlib.h>

namespace front_end {
using namespace guest;
constexpr Section section = Section::FrontEnd;
extern Routine<void()> sections_test;
GAME_ROUTINE(0x8038A404, void, sections_test)() {}
}

namespace battle {
using namespace guest;
constexpr Section section = Section::Battle;
extern Routine<void()> sections_test;
GAME_ROUTINE(0x8038A404, void, sections_test)() {}
}

TEST_F(Game, CodeIsLoadedWhereItsBlockGoes)
{
    using zarn::overlays::find_loaded_function;
    game::register_sections();
    zarn::overlays::init_overlays();

    const Ptr<void> overlays{0x8038A400};
    const struct {
        u32 cartridge_address;
        Ptr<void> destination;
        const RoutineBase* loaded;
    } blocks[] = {
        {0xB5C534, overlays, &front_end::sections_test},   {0xB6FEC4, overlays, &::battle::sections_test},
        {0x00110000, overlays, &::battle::sections_test},  // an image, not code
        {0xB0B5C534, overlays, &front_end::sections_test}, {0xB6FEC4, Ptr<void>(free_memory), &front_end::sections_test},
    };
    for (const auto& block : blocks) {
        game::load_code_block(block.cartridge_address, block.destination);
        EXPECT_EQ(find_loaded_function(0x8038A404), block.loaded);
    }
    EXPECT_EQ(find_loaded_function(free_memory + 4), &::battle::sections_test);
}

// Packed by Python's zlib.
static std::vector<u8> packed_code(s32 data_size, std::istringstream& checksums)
{
    const std::string path = testing::TempDir() + "/code-" + std::to_string(getpid());
    checksums = output_of("/usr/bin/python3 tests/game/pack_code.py " + path + " " + std::to_string(data_size));
    const std::string cartridge = base::read_file(path).value();
    std::filesystem::remove(path);
    return {cartridge.begin(), cartridge.end()};
}

TEST(GameCode, IsInflatedBehindTheCartridgesEnd)
{
    std::istringstream checksums;
    constexpr u32 data_size = 0x1430;
    const std::vector<u8> cartridge = packed_code(data_size, checksums);
    const std::vector<u8> image = game::decompress_game_code(cartridge);
    ASSERT_EQ(image.size(), 0x10E0000u);
    EXPECT_TRUE(std::ranges::equal(std::span(image).first(cartridge.size()), cartridge));
    for (const auto& [place, size] : {std::pair(0x1000000u, 0x89330u), {0x10A0000u, 0x25580u}, {0x10D0000u, 0x9740u}}) {
        uLong checksum = 0;
        checksums >> checksum;
        EXPECT_EQ(crc32(0, &image[place], size + data_size), checksum);
    }

    testing::internal::CaptureStderr();
    EXPECT_TRUE(game::decompress_game_code(std::span(cartridge).first(0xB6FE00)).empty());
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "[dravik] couldn't inflate the ovl2 code for mods (rom 0x00B6FEC4)\n");
}

// Nobody here has seen how long the real ones are.
TEST(GameCode, IsKnownWithAnyAmountOfDataBehindIt)
{
    std::istringstream ignored;
    for (const s32 data_size : {0, 1, 0x68C0, 0x68C1})
        EXPECT_TRUE(game::is_game_cartridge(packed_code(data_size, ignored))) << data_size;
    EXPECT_FALSE(game::is_game_cartridge(packed_code(-1, ignored)));
}

TEST_F(Game, KnowsItsCartridgeByThePackedCode)
{
    const std::vector<u8> image = cartridge::build_image();
    EXPECT_TRUE(game::is_game_cartridge(image));

    // The words that tell where the overlays are, and the three blocks.
    for (const u32 place : {0x2BC20, 0x2BC24, 0xB0CB10, 0xB5C534, 0xB6FEC4}) {
        std::vector<u8> changed = image;
        std::fill_n(&changed[place], 4, 0xFF);
        EXPECT_FALSE(game::is_game_cartridge(changed)) << std::hex << place;
    }
    for (const u32 size : {0x1000, 0xB6FEC8}) EXPECT_FALSE(game::is_game_cartridge(std::span(image).first(size))) << size;
}
