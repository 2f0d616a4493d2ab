/*
 * Runs machine code from a cartridge image together with routines written in C++, and checks that
 * calls, registers, threads and waits work across both. One half puts a small compiled game onto a
 * demonstration cartridge, and CartridgeCode builds and loads that image. The other half, Pieces,
 * loads sets of short functions at one fixed address and starts them by symbol name from small C++
 * thread routines. Those routines share a flag and a queue in emulated memory, leave what they saw
 * in static variables for the test, and end the run with finish().
 */
#include "runtime/cartridge_code.h"

#include "base/files.h"
#include "cartridge/data.h"
#include "cartridge/image.h"
#include "game/core/data/packed_data.h"
#include "game/sections.h"
#include "os/cartridge.h"
#include "tests/cartridge_routine.h"
#include "tests/mips/code.h"
#include "tests/system.h"

#include <gmock/gmock.h>

#include <fstream>

namespace small_game {

using namespace miravon;
constexpr Section section = Section::Added;

static std::vector<std::string> reports;

// The game's way of telling the test something: "switch" and 101 become the entry "switch 101". An
// empty text ends the run instead.
extern Routine<void(Ptr<u8> what, s32 value)> report;
GAME_ROUTINE(0x808F1010, void, report)(Ptr<u8> what, s32 value)
{
    std::string text;
    for (; *what; ++what) text += char(*what);
    if (text.empty()) finish();
    else reports.push_back(text + " " + std::to_string(value));
}

// The last macro argument names the register that carries the value, so machine code can pass it
// in s4 instead of the usual a0.
extern Routine<s32(s32 value)> double_s4;
GAME_ROUTINE(0x808F1020, s32, double_s4, s4)(s32 value) { return 2 * value; }

// Goes from machine code into C++ and back again: callback holds an address in emulated memory,
// and Ptr lets it be called like a C++ function.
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
        // The count in an S3 record covers four address bytes, the data and one checksum byte, so
        // 0x15, that is 21, means 16 bytes of data.
        const u32 size = u32(std::stoul(line.substr(2, 2), nullptr, 16)) - 5;
        u32 address = u32(std::stoul(line.substr(4, 8), nullptr, 16));
        // The owner follows from the address in the file, so it has to be found before the address
        // is moved. The front end has the first 0x30 bytes from 0x90000000, the battle what comes
        // after.
        const Section owner = address < overlays                    ? Section::Resident
                              : address < overlays + front_end_size ? Section::FrontEnd
                                                                    : Section::Battle;
        if (owner != section) continue;
        // The front end's 0x90000000 and the battle's 0x90000030 both become 0x80391C00. The
        // difference wraps around in u32, and the addition brings it back into range.
        if (owner == Section::FrontEnd) address += overlay_place - overlays;
        if (owner == Section::Battle) address += overlay_place - overlays - front_end_size;
        const Ptr<u8> bytes = cartridge::room<u8>(address, size);
        // The data starts at character 12, after two for the type, two for the count and eight for
        // the address, and takes two digits a byte.
        for (u32 i = 0; i < size; ++i) bytes[i] = std::stoul(line.substr(12 + 2 * i, 2), nullptr, 16);
    }
}

// Each subject goes through the whole file but writes only the records of its own section, as the
// overlays would otherwise overwrite each other at their shared address.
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
        // The subjects write their code through Ptr, so emulated memory has to be there before the
        // image is built.
        ASSERT_TRUE(start_memory());
        image = cartridge::build_image();
        code_image = game::decompress_game_code(image);
        System::SetUp();
        miravon::cartridge = image;
        game::register_sections();
        zarn::use_cartridge_code(code_image);
        zarn::overlays::init_overlays();
        // This call and the copy after it take the same range: 0x1000 on the cartridge goes to
        // 0x80000400, so start_game at 0x80022000 comes from 0x22C00. One makes the functions
        // known, the other brings the bytes.
        zarn::overlays::load_overlays(0x1000, 0x80000400, 0x100000);
        miravon::copy_from_cartridge(0x1000, Ptr<void>(0x80000400), 0x100000);
        // The range copied above reaches up to 0x80100400 and so covers 0x80086A50. The block has
        // to come after the copy, which would overwrite it otherwise.
        game::load_compressed_rom_block(0xB0CB10, Ptr<void>(0x80086A50));
    }
};

// A compiled game with threads, overlays, callbacks and a busy wait, called from C++ and calling it.
TEST_F(CartridgeCode, RunsASmallGame)
{
    // The list is static and may still hold the reports of an earlier run.
    reports.clear();
    run(create_thread(cartridge_only::start_game, 10, 5));
    // The order counts as well, so the list also shows when control passed between threads,
    // overlays and C++.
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
    // The address has eight digits, and a separator and eight more characters stand between it and
    // the space before the name, so it starts 17 characters back.
    const std::string address = lines.substr(lines.find(" clear_cache") - 17, 8);
    // Calls by address as machine code would, with the argument in a0 and the result in v0.
    const auto clear_cache = [&](s32 value) {
        cpu->r[reg::a0] = u64(value);
        zarn::overlays::call_function(memory, cpu, u32(std::stoul(address, nullptr, 16)));
        return s32(cpu->r[reg::v0]);
    };
    EXPECT_EQ(clear_cache(5), 5);
    // The call runs in a child process, so its exit doesn't end the tests. The call with 5 has
    // shown that the function works as long as it doesn't reach the cache instruction. The dots in
    // the pattern match whatever the address ends in.
    EXPECT_EXIT(clear_cache(0), testing::ExitedWithCode(1), "func_8010D0..: Unhandled instruction: cache");
}

namespace pieces {

constexpr Section section = Section::Added;
// The flag, the queue at 0x40 and the queue's one message at 0x80 lie apart in free memory, so
// none of them overwrites another.
constexpr Ptr<u32> flag{free_memory};
constexpr Ptr<miravon::MessageQueue> interrupts{free_memory + 0x40};

extern Routine<void(u32)> raise_flag;
GAME_ROUTINE(0x808F1040, void, raise_flag)(u32) { *flag = 1; }

extern Routine<void(u32)> raise_flag_after_an_interrupt;
// Sleeps on the queue until a message comes, which call_piece sends just before it starts its
// piece.
GAME_ROUTINE(0x808F1070, void, raise_flag_after_an_interrupt)(u32)
{
    miravon::receive(*interrupts);
    *flag = 1;
}

static s32 result;
static bool others_ran;

extern Routine<void(u32)> end_test;
GAME_ROUTINE(0x808F1060, void, end_test)(u32) { finish(); }

extern Routine<void(u32 address)> call_piece;
// The flag is cleared before the message goes out, since the message may wake a thread that raises
// it. Cleared later, the flag could be lost and the piece would wait for ever.
GAME_ROUTINE(0x808F1050, void, call_piece)(u32 address)
{
    *flag = 0;
    miravon::enqueue_external_message({.queue = interrupts});
    Ptr<s32(Ptr<u32>)> function;
    function.address = address;
    result = function(flag);
    // Read right after the piece has returned, before a further call could let another thread in
    // and raise the flag late.
    others_ran = *flag != 0;
    finish();
}

extern Routine<void(u32 address)> hold_off_interrupts;
// The first round of work runs with interrupts masked, and its result tells whether the flag was
// seen all the same. After the former mask is back, the work is repeated until it returns
// something other than 0, so the run ends only if the raising thread gets its turn.
GAME_ROUTINE(0x808F10A0, void, hold_off_interrupts)(u32 address)
{
    Ptr<s32(Ptr<u32>)> work;
    work.address = address;
    const u32 mask = miravon::set_interrupt_mask(miravon::no_interrupts);
    result = work(flag);
    miravon::set_interrupt_mask(mask);
    while (!work(flag)) {}
    finish();
}

static Ptr<void(Ptr<u32> turn, u32 thread)> takes_turns;
extern Routine<void(u32 thread)> take_turns;
// Only thread 3 ends the run, once its own turns are over; the others simply return.
GAME_ROUTINE(0x808F10B0, void, take_turns)(u32 thread)
{
    takes_turns(flag, thread);
    if (thread == 3) finish();
}

struct Case {
    const char* function;
    s32 result;
};

// These get the flag's address like the waiting ones, but have to return their result while the
// flag stays 0.
constexpr Case working[] = {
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

// Each has to return 1 after another thread has raised the flag, whether that thread is higher or
// lower than the caller.
constexpr const char* waiting[] = {
    "loads_in_a_likely_slot",
    "loads_in_a_slot",
    "makes_the_address_in_the_slot",
    "tests_a_round_later",
    "loads_what_it_compares_with_in_the_slot",
    "enters_its_wait_in_the_middle",
    "counts_while_it_waits",
    "steps_past_its_limit",
    "counts_away_from_its_limit",
    "stores_while_it_waits",
    "waits_across_two_pieces",
    "starts_its_timeout_again",
};

// These are looked up in every set from waits_0 to waits_3, so a name added here has to exist in
// all four, or at() throws.
constexpr const char* compiled_waits[] = {"looks",           "looks_by_a_call", "counts_its_retries", "counts_long_retries",
                                          "works_meanwhile", "pauses"};

// Each call lets a higher thread that is ready run first.
extern Routine<void(u32)> make_many_calls;
GAME_ROUTINE(0x808F1080, void, make_many_calls)(u32)
{
    for (int i = 0; i < 5000; ++i) miravon::try_receive(*interrupts);
    finish();
}

extern Routine<void(u32 address)> call_for_ever;
// There is no finish() after the call, as the function isn't expected to return. The thread beside
// it has to end the run.
GAME_ROUTINE(0x808F1090, void, call_for_ever)(u32 address)
{
    Ptr<s32(Ptr<u32>)> function;
    function.address = address;
    function(flag);
}

}

// Short functions that the cartridge has without any symbols.
class Pieces : public System {
protected:
    std::map<std::string, u32> symbols;

    void SetUp() override
    {
        System::SetUp();
        load("pieces");
    }

    // Puts another set of pieces in place of the present one and may be called repeatedly in a
    // test. The section that an earlier call left at MipsCode::start is dropped, and the others
    // move up on the cartridge by the length of the new code, which takes the place from 0, so
    // their ranges don't overlap. The symbols of the former set are gone afterwards.
    void load(const std::string& name)
    {
        const MipsCode code(name);
        symbols = code.symbols;
        // Counts whole instructions of four bytes only: 0x103 bytes become 0x100.
        const u32 size = u32(code.context.rom.size()) & ~3u;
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

    // Beside a thread that would raise the flag.
    s32 run_beside(const Routine<void(u32)>& other, s32 priority, const char* function)
    {
        // The queue is made anew for each run, so that a message left from the last one can't wake
        // a thread too early.
        miravon::create_queue(*pieces::interrupts, Ptr<miravon::Message>(free_memory + 0x80), 1);
        schedule_thread(create_thread(other, priority));
        run(create_thread(pieces::call_piece, 10, symbols.at(function)));
        // The other thread may still be ready or asleep when the piece has returned. It has to be
        // gone before the next run uses the same flag and queue.
        EXPECT_TRUE(miravon::stop_threads(std::chrono::minutes(1)));
        return pieces::result;
    }
};

// A lower thread is ready all the time, but doesn't run in the middle of code that works.
TEST_F(Pieces, RunAsOnTheConsole)
{
    for (const auto& [function, result] : pieces::working) {
        EXPECT_EQ(run_beside(pieces::raise_flag, 5, function), result) << function;
        EXPECT_FALSE(pieces::others_ran) << function;
    }
}

// For a higher thread that an interrupt wakes, and for a lower one, which would never come to run on the console.
TEST_F(Pieces, EndTheirWaits)
{
    const auto end_waits = [this](std::span<const char* const> functions) {
        for (const char* const function : functions) {
            // The piece runs at priority 10, so 15 is the higher thread and 5 the lower one.
            EXPECT_EQ(run_beside(pieces::raise_flag_after_an_interrupt, 15, function), 1) << function;
            EXPECT_EQ(run_beside(pieces::raise_flag, 5, function), 1) << function;
        }
    };
    // This needs the set from SetUp(), so it has to come before load() replaces the symbols.
    end_waits(pieces::waiting);
    for (const char* const level : {"0", "1", "2", "3"}) {
        SCOPED_TRACE(level);
        load(std::string("waits_") + level);
        end_waits(pieces::compiled_waits);
        constexpr const char* with_a_limit[] = {"gives_up_at_last"};
        if (level[0] != '0') end_waits(with_a_limit);  // else its counter stands in memory, and it takes long enough by itself
    }
}

TEST_F(Pieces, AreInterruptedOnlyWhenTheyAllowIt)
{
    *pieces::flag = 0;
    schedule_thread(create_thread(pieces::raise_flag, 15));
    run(create_thread(pieces::hold_off_interrupts, 10, symbols.at("works_for_long")));
    // The work saw no flag while interrupts were masked, although a thread of priority 15 was
    // there to raise it.
    EXPECT_EQ(pieces::result, 0);
}

TEST_F(Pieces, CantStopOthersForGood)
{
    load("waits_2");
    *pieces::flag = 0;
    miravon::create_queue(*pieces::interrupts, Ptr<miravon::Message>(free_memory + 0x80), 1);
    schedule_thread(create_thread(pieces::make_many_calls, 5));
    // Nobody raises the flag here, so the piece at priority 10 waits on and on. The run ends only
    // if the thread at 5 still gets through its 5000 calls.
    run(create_thread(pieces::call_for_ever, 10, symbols.at("works_meanwhile")));
    EXPECT_TRUE(miravon::stop_threads(std::chrono::minutes(1)));
}

// Each is needed by one that is lower, higher or its equal.
TEST_F(Pieces, WaitForEachOtherWhateverTheirPriorities)
{
    load("waits_2");
    *pieces::flag = 0;
    pieces::takes_turns.address = symbols.at("takes_turns");
    // Thread 1 is above all others, 0 and 2 are equals at the bottom, and 3 lies between.
    const s32 priorities[] = {1, 10, 1, 5};
    for (u32 thread = 1; thread < 4; ++thread) schedule_thread(create_thread(pieces::take_turns, priorities[thread], thread));
    run(create_thread(pieces::take_turns, priorities[0], 0));
}

TEST_F(Pieces, LetOthersRunWhileTheyRest)
{
    schedule_thread(create_thread(pieces::end_test, 5));
    // The run is to be ended by end_test at priority 5, so the piece at 10 has to give way while
    // it rests.
    run(create_thread(pieces::call_piece, 10, symbols.at("rests_for_ever")));
}

// The first jump there brings its code, the next one finds it.
TEST_F(Pieces, ReachRoutinesThatAreDeclaredInCpp)
{
    static Routine<s32()> takes_the_product(Section::Resident, Origin::Cartridge, symbols.at("takes_the_product"),
                                            "takes_the_product", nullptr, enter<takes_the_product>, {});
    // The list of routines is global. Its head is kept here and put back at the end, or later
    // tests would still find this routine.
    RoutineBase* const others = RoutineBase::first;
    takes_the_product.enlist();
    // Loaded again now that the routine is enlisted, so that the function which runs into it can
    // reach the C++ declaration.
    load("pieces");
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
    // The first fails at a jump inside a function that was found, the second because no function
    // is known at the address itself. Only the beginning of each address is compared.
    EXPECT_EXIT(call("jumps_into_the_gap"), testing::ExitedWithCode(1), "Switch-case out of bounds in func_80C0");
    EXPECT_EXIT(call("left_empty"), testing::ExitedWithCode(1), "Failed to find function at 0x80C0");
}
