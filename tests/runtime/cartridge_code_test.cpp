#include "runtime/cartridge_code.h"

#include "base/files.h"
#include "cartridge/data.h"
#include "cartridge/image.h"
#include "game/core/data/packed_data.h"
#include "game/sections.h"
#include "os/cartridge.h"
#include "tests/mips/code.h"
#include "tests/system.h"

#include <gmock/gmock.h>

#include <fstream>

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

namespace pieces {

constexpr Section section = Section::Added;
constexpr Ptr<u32> flag{free_memory};

extern Routine<void(u32)> raise_flag;
GAME_ROUTINE(0x808F1040, void, raise_flag)(u32) { *flag = 1; }

static s32 result;
static bool has_yielded;

extern Routine<void(u32)> end_test;
GAME_ROUTINE(0x808F1060, void, end_test)(u32) { finish(); }

// A lower thread is ready to raise the flag, but only runs if the function lets it.
extern Routine<void(u32 address)> call_piece;
GAME_ROUTINE(0x808F1050, void, call_piece)(u32 address)
{
    *flag = 0;
    Ptr<s32(Ptr<u32>)> function;
    function.address = address;
    result = function(flag);
    has_yielded = *flag != 0;
    finish();
}

enum class Yields { Never, AtOnce, AfterALongLoop };

struct Case {
    const char* function;
    s32 result;
    Yields yields = Yields::Never;
};

constexpr Case cases[] = {
    {"loads_in_a_likely_slot", 1, Yields::AtOnce},
    {"loads_in_a_slot", 1, Yields::AtOnce},
    {"makes_the_address_in_the_slot", 1, Yields::AtOnce},
    {"tests_a_round_later", 1, Yields::AtOnce},
    {"loads_what_it_compares_with_in_the_slot", 1, Yields::AtOnce},
    {"enters_its_wait_in_the_middle", 1, Yields::AtOnce},
    {"counts_while_it_waits", 1, Yields::AfterALongLoop},
    {"steps_past_its_limit", 1, Yields::AfterALongLoop},
    {"counts_away_from_its_limit", 1, Yields::AfterALongLoop},
    {"stores_while_it_waits", 1, Yields::AfterALongLoop},
    {"waits_across_two_pieces", 1, Yields::AfterALongLoop},
    {"jumps_back_to_a_shared_return", 7},
    {"follows_a_list", 9},
    {"swaps_its_counters", 0},
    {"runs_many_short_loops", 0},
    {"has_another_function_in_its_table", 35},
    {"has_a_gap_in_its_table", 35},
    {"chooses_one_of_two_tables", 35},
    {"multiplies_before_a_jump", 42},
    {"multiplies_before_an_unknown_table", 43},
    {"compares_before_a_shared_tail", 1},
    {"runs_into_the_next_function", 42},
    {"calls_what_begins_with_nop", 3},
    {"ends_in_the_next_function", 6},
    {"keeps_the_upper_half_of_a_double", 3},
};

}

// Short functions that the cartridge has without any symbols.
class Pieces : public System, public testing::WithParamInterface<pieces::Case> {
protected:
    std::map<std::string, u32> symbols;

    void SetUp() override
    {
        System::SetUp();
        load();
    }

    void load()
    {
        const MipsCode code("pieces");
        symbols = code.symbols;
        const u32 size = symbols.at("end_of_code") - MipsCode::start;
        std::vector<zarn::overlays::CodeSection> sections{{0, MipsCode::start, size, Section::Resident}};
        for (auto section : zarn::overlays::code_sections()) {
            if (section.address == MipsCode::start) continue;
            section.rom += u32(code.context.rom.size());
            sections.push_back(section);
        }
        zarn::overlays::register_sections(sections);
        zarn::use_cartridge_code(code.context.rom);
        zarn::overlays::init_overlays();
        zarn::overlays::load_overlays(0, MipsCode::start, size);
    }
};

TEST_P(Pieces, RunAsOnTheConsole)
{
    using pieces::Yields;
    const auto& [function, result, yields] = GetParam();
    schedule_thread(create_thread(pieces::raise_flag, 5));
    testing::internal::CaptureStderr();
    run(create_thread(pieces::call_piece, 10, symbols.at(function)));
    EXPECT_EQ(testing::internal::GetCapturedStderr().ends_with("loops very long\n"), yields == Yields::AfterALongLoop);
    EXPECT_EQ(pieces::has_yielded, yields != Yields::Never);
    EXPECT_EQ(pieces::result, result);
}

INSTANTIATE_TEST_SUITE_P(CartridgeCode, Pieces, testing::ValuesIn(pieces::cases),
                         [](const auto& info) { return info.param.function; });

TEST_F(Pieces, LetOthersRunWhileTheyRest)
{
    schedule_thread(create_thread(pieces::end_test, 5));
    run(create_thread(pieces::call_piece, 10, symbols.at("rests_for_ever")));
}

// The first jump there brings its code, the next one finds it.
TEST_F(Pieces, ReachRoutinesThatAreDeclaredInCpp)
{
    static Routine<s32()> takes_the_product(Section::Resident, Origin::Cartridge, symbols.at("takes_the_product"),
                                            "takes_the_product", nullptr, enter<takes_the_product>, {});
    RoutineBase* const others = RoutineBase::first;
    takes_the_product.enlist();
    load();
    for (int i = 0; i < 2; ++i) {
        zarn::overlays::call_function(memory, cpu, symbols.at("runs_into_the_next_function"));
        EXPECT_EQ(s32(cpu->r[reg::v0]), 42);
        EXPECT_TRUE(takes_the_product.instead);
    }
    zarn::overlays::use_code_source(nullptr);
    RoutineBase::first = others;
}

TEST_F(Pieces, EndWhereThereIsNoCode)
{
    const auto call = [&](const char* function) {
        join_outputs();
        zarn::overlays::call_function(memory, cpu, symbols.at(function));
    };
    EXPECT_EXIT(call("jumps_into_the_gap"), testing::ExitedWithCode(1), "Switch-case out of bounds in func_80C0");
    EXPECT_EXIT(call("left_empty"), testing::ExitedWithCode(1), "Failed to find function at 0x80C0");
}
