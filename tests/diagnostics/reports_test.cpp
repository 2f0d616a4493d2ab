// Each report is written by a process of its own, since handlers of signals stay for good.
#include "base/save_writer.h"
#include "base/threads.h"
#include "diagnostics/access_size.h"
#include "diagnostics/crash.h"
#include "diagnostics/profiler.h"
#include "diagnostics/symbols.h"
#include "diagnostics/watches.h"
#include "game/hooks.h"
#include "tests/console.h"
#include "tests/folder.h"
#include "translator/live_generator.h"

#include <gmock/gmock.h>

#include <thread>

using namespace std::chrono_literals;

// The third byte of its word, so that read_word() touches it from an address two bytes lower.
constexpr Ptr<u8> watched{free_memory + 0x1002};
// Far below the game's memory, so that a write through it faults.
constexpr Ptr<u32> nowhere{0x1000};

namespace game::culprits {

constexpr Section section = Section::Added;
// Set on the game thread and polled by the test's thread, hence atomic.
static std::atomic<bool> is_spinning;

extern Routine<void(u32)> write_nowhere, spin;

// The routine must stay on the line right after this one, because the crash report is searched for
// this number.
constexpr int faulty_line = __LINE__ + 1;
GAME_ROUTINE(0x80900010, void, write_nowhere)(u32) { *nowhere = 1; }

GAME_ROUTINE(0x80900020, void, spin)(u32)
{
    // The empty asm counts as a side effect. Without it the compiler could assume that the loop
    // ends and remove it.
    for (is_spinning = true;;) asm volatile("");
}

// Started at 0, the depth only grows, so the recursion runs until the stack is used up. The
// volatile array gives each frame at least 1000 bytes, and adding room[1] after the call keeps it
// from becoming a jump that reuses the frame.
[[gnu::noipa]] int fill_stack(int depth)
{
    volatile char room[1000] = {};
    return depth < 0 ? 0 : fill_stack(depth + 1) + room[1];
}

// These three must stay functions of their own, neither inlined nor merged, since the tests look
// for their names in the reports or for the lack of them.
[[gnu::noipa]] void write_byte(u8 value) { *watched = value; }
[[gnu::noipa]] u32 read_word() { return *Ptr<u32>(watched.address & ~3u); }
[[gnu::noipa]] void write_neighbours() { watched[-1] = watched[1] = watched[8] = 9; }

}

namespace {

using namespace dravik;
using namespace game::culprits;
using testing::AllOf, testing::ContainsRegex, testing::HasSubstr, testing::Not;

const auto succeeds = testing::ExitedWithCode(0);
const auto is_ended_by_fault = [](int status) { return status != 0; };  // a sanitizer has the last word if there is one

// A test here describes a failing or watching process as a lambda, which EXPECT_EXIT runs in a
// child while the parent matches its standard error and exit status. Changes to the fixture in the
// child don't reach the parent; files in the shared folder do.
class Reports : public Console {
    MusicTickCounts music{};
    std::atomic<u64> controller_reads = 7;

protected:
    const SharedFolder folder;
    // Refers to controller_reads and music, so it has to be declared after them.
    const Probes probes{{[] {}, controller_reads, music}};

    // The id 5 and the priority 3 come back in the reports. The stack starts at its upper end,
    // since it grows downwards, and lies apart from the thread's own structure.
    static void start_game_thread(const Routine<void(u32)>& entry)
    {
        const Ptr<miravon::OSThread> thread{free_memory + 0x10000};
        miravon::osCreateThread(*thread, 5, entry, 0, free_memory + 0x20000, 3);
        miravon::osStartThread(*thread);
    }

    // Returns only when the thread is inside spin(), so that a report made afterwards is sure to
    // find it there.
    static void start_spinning()
    {
        start_game_thread(spin);
        while (!is_spinning) std::this_thread::yield();
    }

    // Takes the log from the test. What it holds at the end is passed on.
    class Log {
        const base::Path path;
        // Has to be copied before the constructor redirects stderr, as end() writes to it for the
        // parent to read.
        const int before = dup(STDERR_FILENO);

    public:
        explicit Log(const SharedFolder& folder) : path(folder.path / "log")
        {
            std::ignore = freopen(path.c_str(), "w", stderr);
            // Without a buffer, text() sees a report as soon as another thread has written it.
            setbuf(stderr, nullptr);
        }
        std::string text() const { return base::read_file(path).value(); }
        bool has(const std::string& words) const { return text().find(words) != std::string::npos; }

        [[noreturn]] void end() const
        {
            dprintf(before, "%s", text().c_str());
            // Leaves at once, without running destructors under threads that are still at work.
            std::_Exit(0);
        }
    };
};

TEST_F(Reports, OfACrashNameThreadRoutineAndLineAndWhatIsPendingIsSaved)
{
    const auto crash = [&] {
        install_crash_handlers();
        find_symbol(0);  // the first look takes so long that the save would be done in any case
        // The save needs 200 ms and the crash comes sooner, so the file can only be there
        // afterwards if the crash handler waits for pending saves.
        base::save_later(folder.path / "save", [] { return std::this_thread::sleep_for(200ms), "laps"; });
        start_game_thread(write_nowhere);
        // The fault on the game thread ends the process; this thread just has to stay alive until
        // then.
        pause();
    };
    EXPECT_EXIT(
        crash(), is_ended_by_fault,
        AllOf(
            ContainsRegex(
                R"(\[crash\] exception 0xC0000005 at [0-9A-F]{16} \(write 0x[0-9A-F]{16}\) on thread [0-9]+ \(game thread 5\))"),
            ContainsRegex("#00 [0-9A-F]{16} [a-z:]*write_nowhere\\+0x[0-9A-F]+ \\(.*reports_test.cpp:" +
                          std::to_string(faulty_line)),
            HasSubstr("run_companion")));
    EXPECT_EQ(base::read_file(folder.path / "save"), "laps");
}

TEST_F(Reports, OfACrashLeadThroughTranslatedCode)
{
    // The call's target is 40004 * 4 = 100010 in the same region, so 80100010: 16 bytes on, where
    // the second function begins. The store goes to 1000 from register zero, the same address as
    // nowhere. The zeros fill the delay slots.
    constexpr u32 address = 0x80100000, call_next = 0x0C040004, store_nowhere = 0xAC001000, jr_ra = 0x03E00008;
    const std::vector<u32> words[] = {{call_next, 0, jr_ra, 0}, {store_nowhere, jr_ra, 0}};
    N64Zarn::TranslationContext mod;
    mod.sections.push_back({0, address, 0x100, {}, true});
    mod.rom.resize(0x100);
    for (const u32 i : {0, 1}) {
        mod.functions_by_address[address + 16 * i] = {i};
        mod.functions.push_back({address + 16 * i, 16 * i, words[i], i ? "func_inner" : "func_outer", 0});
        // The words are handed over with the high byte first, as a cartridge stores them.
        for (u32& word : mod.functions.back().words) word = __builtin_bswap32(word);
    }
    N64Zarn::LiveGenerator generator(2, {});
    for (const u32 i : {0, 1}) ASSERT_TRUE(translate_function_live(generator, mod, i));
    const N64Zarn::LiveGeneratorOutput code = generator.finish();

    // Inner and outer must be neighbours in the report, and TestBody must follow: the walk has to
    // cross from generated code into compiled code.
    EXPECT_EXIT((install_crash_handlers(), code.functions[0](memory, cpu)), is_ended_by_fault,
                ContainsRegex("#00 [^ ]+ func_inner\\+0x[0-9A-F]+\n  #01 [^ ]+ func_outer\\+0x[0-9A-F]+\n.*TestBody"));
}

TEST_F(Reports, AreWrittenHoweverTheProgramFails)
{
    // Besides a plain abort, these take away what a report relies on: room on the stack, the
    // report's own lock, a program counter that points to code, and the stream. The last pattern
    // is empty because nothing can be printed; the process just has to end instead of hanging.
    const std::pair<void (*)(), const char*> cases[] = {
        {[] { std::abort(); }, "\\[crash\\] abort on thread [0-9]+\n.*reports_test.cpp"},
        {[] { std::thread([] { base::name_thread("deep"), fill_stack(0); }).join(); },
         "on thread [0-9]+\n.*#63 [^ ]+ [a-z:]*fill_stack"},
        {[] { report_mutex().lock(), write_nowhere(0); }, "write_nowhere"},
        {[] { asm volatile("push $8; jmp *(%rsp)"); }, "\\(read 0x0000000000000008\\).*#00 0000000000000008 \\?\\+0x8"},
        // The report itself crashes: it writes to a stream that is none.
        {[] { stderr = reinterpret_cast<FILE*>(8), write_nowhere(0); }, ""},
    };
    for (const auto& [fail, report] : cases) EXPECT_EXIT((install_crash_handlers(), fail()), is_ended_by_fault, report);
}

TEST_F(Reports, OfStacksAndTimeFindTheRoutineThatAThreadIsIn)
{
    const auto look = [&] {
        start_spinning();
        scheduler_message_hook(667);
        *Ptr<u8>(0x80149442) = 0xAB;
        // Each word holds the low byte of its own address, so a number in the report tells where
        // it was read: 8002E930 gives 30, printed as 48, and 801440A4 gives A4, printed as 164.
        for (const u32 address : {0x8002E930, 0x8002E938, 0x8002E968, 0x8002E970, 0x8002EB6C, 0x801440A4})
            *Ptr<u32>(address) = address & 0xFF;
        probes.dump_all_stacks();
        // A short profile may catch other work as well, so it is repeated until one shows a thread
        // with all its time in a single routine. The log is opened only now, which lets the stacks
        // above go straight to the parent.
        for (const Log log(folder);; log.has("self 100.0%") ? log.end() : void()) profile_threads(50ms);
    };
    EXPECT_EXIT(look(), succeeds,
                AllOf(ContainsRegex("\\[stacks\\]\n( +[0-9]+:\n)* +[0-9]+: \\[id 5 pri 3 queued\\] game::culprits::spin\n"),
                      HasSubstr("retrace 0 rsp 1 rdp 0 nmi 0 audio 0\n  input reads: 7\n"),
                      HasSubstr(" 0000006C\n  sc queues (valid/count): +40 48/56 +78 104/112\n"
                                "  pak: enable 0 status AB flags 0 0 0 0 0 0 0 0 0 0 0 0 +74 164\n"),
                      HasSubstr("self 100.0% game::culprits::spin\n"),
                      ContainsRegex("total 100.0% [^\n]*::run_(body|companion)")));
}

TEST_F(Reports, OfAWatchEndWithTheSixthChange)
{
    const auto watch = [&] {
        // Alternates between two values, so that each write after the first is a change as well.
        std::thread([] {
            for (u8 value = 0;; std::this_thread::sleep_for(1ms)) write_byte(value = value == 0x11 ? 0x22 : 0x11);
        }).detach();
        // Must return by itself after six changes. The writing thread is still running then, so
        // the process leaves without cleaning up.
        watch_changes(watched.address & ~memory_start, probes);
        std::_Exit(0);
    };
    // The old value may be 00, 11 or 22, depending on how far the writer is when the watch begins.
    const std::string change = "\\[watch\\] 00901002: (00|11|22) -> (11|22)\n\\[stacks\\][^[]*";
    EXPECT_EXIT(watch(), succeeds, testing::MatchesRegex("(" + change + "){6}"));
}

TEST_F(Reports, OfAccessesTellEachInstructionOnceAndNoNeighbour)
{
    const auto watch = [&] {
        const Log log(folder);
        install_crash_handlers();
        // The watch takes effect at some later moment, so the accesses below are repeated until
        // the log names them. Many writes must still give one line.
        std::thread(watch_accesses, watched.address).detach();
        while (!log.has("write_byte")) write_byte(0x42);
        // Comes when the watch is known to work, so a missing line means that the neighbours were
        // told apart and not that nobody was looking.
        write_neighbours();
        while (!log.has("read_word")) read_word();
        log.end();
    };
    EXPECT_EXIT(watch(), succeeds,
                testing::MatchesRegex("\\[hwwatch\\] value 42, thread [0-9]+: game::culprits::write_byte\n"
                                      "\\[hwwatch\\] value 42, thread [0-9]+: game::culprits::read_word\n"));
}

// The assembler says what each instruction's bytes are.
#define INSTRUCTION(text)                                               \
    [] {                                                                \
        const u8* code;                                                 \
        asm("lea 1f(%%rip), %0; jmp 2f; 1: " text "; 2:" : "=r"(code)); \
        return std::pair(text, code);                                   \
    }()

TEST(AccessSize, IsThatOfTheOperandInMemory)
{
    // The instructions are jumped over and not run, so their registers need no valid address. The
    // size is that of the memory operand, not the register: movzwl fills 4 bytes but reads 2.
    // %sil, %r8 and %xmm9 add a prefix byte that the decoder has to pass.
    const std::pair<std::pair<const char*, const u8*>, std::size_t> cases[] = {
        {INSTRUCTION("movb %%sil, (%%r8)"), 1},      {INSTRUCTION("cmpb $1, (%%rax)"), 1},
        {INSTRUCTION("movsbq (%%rax), %%rcx"), 1},   {INSTRUCTION("movw %%cx, (%%rax)"), 2},
        {INSTRUCTION("movzwl (%%rax), %%ecx"), 2},   {INSTRUCTION("addl $1, (%%rax)"), 4},
        {INSTRUCTION("movslq (%%rax), %%rcx"), 4},   {INSTRUCTION("mulss (%%rax), %%xmm9"), 4},
        {INSTRUCTION("comiss (%%rax), %%xmm0"), 4},  {INSTRUCTION("movd %%xmm0, (%%rax)"), 4},
        {INSTRUCTION("movq (%%rax), %%xmm0"), 8},    {INSTRUCTION("mov (%%rax), %%rcx"), 8},
        {INSTRUCTION("movdqu (%%rax), %%xmm0"), 16}, {INSTRUCTION("movups %%xmm0, (%%rax)"), 16}};
    for (const auto& [instruction, size] : cases) EXPECT_EQ(access_size(instruction.second), size) << instruction.first;
}

}
