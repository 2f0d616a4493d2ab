#include "runtime/cartridge_code.h"

#include "base/files.h"
#include "cartridge/data.h"
#include "cartridge/image.h"
#include "game/boot/packed_data.h"
#include "game/sections.h"
#include "os/cartridge.h"
#include "tests/system.h"
#include "translator/function_finder.h"

#include <gmock/gmock.h>

#include <fstream>
#include <sstream>

namespace small_game {

using namespace miravon;
constexpr Section section = Section::Added;

static std::vector<std::string> reports;

extern Routine<void(Ptr<u8> what, s32 value)> report;
GAME_ROUTINE(0x808F1010, void, report)(Ptr<u8> what, s32 value)
{
    std::string text;
    for (; *what; ++what) text += char(*what);
    if (text.empty()) finish();
    else reports.push_back(text + " " + std::to_string(value));
}

extern Routine<s32(s32 value)> double_s4;
GAME_ROUTINE(0x808F1020, s32, double_s4, s4)(s32 value) { return 2 * value; }

extern Routine<s32(Ptr<s32(s32)> callback, s32 value)> call_twice;
GAME_ROUTINE(0x808F1030, s32, call_twice)(Ptr<s32(s32)> callback, s32 value) { return callback(value) + callback(value + 1); }

namespace cartridge_only {
constexpr Section section = Section::Resident;
extern Routine<void(u32)> start_game;
CARTRIDGE_ROUTINE(0x80022000, start_game);
extern Routine<s32(s32 value)> add_thousand_to_s4;
CARTRIDGE_ROUTINE(0x8010D000, add_thousand_to_s4, s4);
}

// Puts the compiled code of one section onto the demonstration cartridge. The overlays share their addresses, so the file has
// them elsewhere.
static void put_code(Section section)
{
    constexpr u32 overlays = 0x90000000, overlay_place = 0x80391C00, front_end_size = 0x30;
    std::ifstream lines("tests/runtime/small_game/game.srec");
    for (std::string line; std::getline(lines, line);) {
        if (!line.starts_with("S3")) continue;
        const u32 size = u32(std::stoul(line.substr(2, 2), nullptr, 16)) - 5;
        u32 address = u32(std::stoul(line.substr(4, 8), nullptr, 16));
        const Section owner = address < overlays                    ? Section::Resident
                              : address < overlays + front_end_size ? Section::FrontEnd
                                                                    : Section::Battle;
        if (owner != section) continue;
        if (owner == Section::FrontEnd) address += overlay_place - overlays;
        if (owner == Section::Battle) address += overlay_place - overlays - front_end_size;
        const Ptr<u8> bytes = cartridge::room<u8>(address, size);
        for (u32 i = 0; i < size; ++i) bytes[i] = std::stoul(line.substr(12 + 2 * i, 2), nullptr, 16);
    }
}

static const cartridge::Subject resident("small game", [] { put_code(Section::Resident); });
static const cartridge::Subject front_end("small game", Section::FrontEnd, [] { put_code(Section::FrontEnd); });
static const cartridge::Subject battle("small game", Section::Battle, [] { put_code(Section::Battle); });

}

using namespace small_game;

class CartridgeCode : public System {
    std::vector<u8> image;

protected:
    std::vector<u8> code_image;

    void SetUp() override
    {
        ASSERT_TRUE(start_memory());
        image = cartridge::build_image();
        code_image = game::decompress_game_code(image);
        System::SetUp();
        miravon::cartridge = image;
        game::register_sections();
        zarn::use_cartridge_code(code_image);
        zarn::overlays::init_overlays();
        zarn::overlays::load_overlays(0x1000, 0x80000400, 0x100000);
        miravon::copy_from_cartridge(0x1000, Ptr<void>(0x80000400), 0x100000);
        game::load_compressed_rom_block(0xB0CB10, Ptr<void>(0x80086A50));
    }
};

// A compiled game with threads, overlays, callbacks and a busy wait, called from C++ and calling it.
TEST_F(CartridgeCode, RunsASmallGame)
{
    reports.clear();
    run(create_thread(cartridge_only::start_game, 10, 5));
    EXPECT_THAT(reports,
                testing::ElementsAre("a lower thread ended the wait 5", "messages 30", "it also ended a wait with calls 1",
                                     "switch 101", "switch 99", "switch 300", "switch 14", "switch -100", "switch 25",
                                     "switch 2", "switch 0", "callback 0", "callback 1", "callback 2", "s4 to C++ 42",
                                     "C++ calls back 840", "front end 26", "battle 10", "front end again 37"));
    EXPECT_EQ(cartridge_only::add_thousand_to_s4(7), 1007);
}

TEST_F(CartridgeCode, EndsOnlyWhereItCantBeTranslated)
{
    const std::string lines = base::read_file("tests/runtime/small_game/functions.txt").value();
    const std::string address = lines.substr(lines.find(" clear_cache") - 17, 8);
    const auto clear_cache = [&](s32 value) {
        cpu->r[reg::a0] = u64(value);
        zarn::overlays::call_function(memory, cpu, u32(std::stoul(address, nullptr, 16)));
        return s32(cpu->r[reg::v0]);
    };
    EXPECT_EQ(clear_cache(5), 5);
    EXPECT_EXIT(clear_cache(0), testing::ExitedWithCode(1), "func_8010D0..: Unhandled instruction: cache");
}

TEST_F(CartridgeCode, FindsTheCompilersFunctions)
{
    const struct {
        std::string name;
        u32 rom, address, size;
    } sections[] = {{".boot", 0x22C00, 0x80022000, 0x1000},
                    {".main", 0x10865B0, 0x8010D000, 0x1000},
                    {".front_end", 0x10A7800, 0x80391C00, 0x100},
                    {".battle", 0x10D7800, 0x80391C00, 0x100}};
    std::ifstream lines("tests/runtime/small_game/functions.txt");
    std::set<std::string> expected, found;
    for (std::string line; std::getline(lines, line);) expected.insert(line.substr(0, line.rfind(' ')));
    for (const auto& [name, rom, address, size] : sections)
        for (const auto& function : N64Zarn::find_functions(code_image, rom, address, size, {})) {
            char text[60];
            std::snprintf(text, sizeof text, "%s %08x %08x", name.c_str(), function.address, function.size);
            found.insert(text);
        }
    EXPECT_THAT(found, testing::ElementsAreArray(expected));
}
