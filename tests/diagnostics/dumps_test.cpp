/*
 * Checks the text, files and messages of the diagnostics against input laid out by hand. Display
 * lists are put into the console's memory as raw words, dumped to a file in the test's folder and
 * read back. Tasks with rising times go through TaskDumps to show when a dump falls due, and
 * options are given as they would be typed. The GPU figures are small enough to be worked out on
 * paper.
 */
#include "diagnostics/gpu_report.h"
#include "diagnostics/list_text.h"
#include "diagnostics/task_dumps.h"
#include "game/core/race_rules.h"
#include "tests/console.h"
#include "tests/folder.h"

#include <gmock/gmock.h>

#include <set>

namespace {

using namespace dravik;
using testing::HasSubstr;

class Dumps : public Console {
protected:
    TestFolder folder;
    const Ptr<miravon::OSTask> task{0x80001000};

    static void put(u32 address, std::initializer_list<u32> words) { std::ranges::copy(words, &*Ptr<u32>(address)); }
    std::string path(const char* name) const { return folder.path / name; }

    // Returns what the dump counted and what it wrote. The file has to be closed before it is
    // read, or the end of the text could still be in the stream's buffer.
    std::pair<s32, std::string> text_of(u32 list) const
    {
        std::FILE* const file = std::fopen(path("list").c_str(), "w");
        const s32 commands = dump_display_list(file, list);
        std::fclose(file);
        return {commands, base::read_file(path("list")).value()};
    }
};

TEST_F(Dumps, OfAListFollowCallsBranchesAndSegments)
{
    // Segment 6 becomes 80003000, so 06000100 means 80003100. The call comes back to 80002010, but
    // the branch at 80002018 does not: the ENDDL at 80E00040 ends the whole dump.
    put(0x80002000, {0xDB060018, 0x80003000, 0xDE000000, 0x06000100, 0xE7000000, 0, 0xDE010000, 0x80E00000});
    put(0x80003100,
        {0x01002008, 0x06000200, 0x06000204, 0x0006080A, 0xDA380007, 0x06000300, 0xDC080008, 0x06000400, 0xDF000000, 0});
    // A vertex takes 16 bytes, so the second starts at the fifth word. The last byte of 01002008
    // is twice the index behind the last vertex: 8 / 2 - 2 vertices gives the first index, 2.
    put(0x80003200, {0x0001FFFE, 0x00030000, 0, 0, 0x00040005, 0x80000000});
    // The matrix holds its 16 whole parts first and the fractions behind them: 0001 with 8000 is
    // 1.5, and FFFF with 4000 is -1 + 0.25 = -0.75.
    put(0x80003300, {0x0001FFFF, 0, 0, 0, 0, 0, 0, 0x00000002, 0x80004000});
    // These are quarters of a pixel. FE47 is -441, and -110.25 is printed as -110, where rounding
    // down would give -111.
    put(0x80003400, {0x0280FE47, 0, 0x028001B8});
    // Rectangles count in quarters, too: 4FC is 1276 and gives 319, while 029 is 41 and gives
    // 10.25.
    put(0x80E00000, {0xED004008, 0x00500370, 0xF64FC36C, 0x00004008, 0xE4029051, 0x01004008});
    put(0x80E00018, {0x05020406, 0, 0xD8380002, 0x40, 0xDC08000A, 0, 0xDB020000, 0x18, 0xFD100000, 0x06000500, 0xDF000000, 0});

    EXPECT_EQ(text_of(0x80002000), std::pair(16, std::string(R"(80002000: DB060018 80003000  SEGMENT 6 = 80003000
80002008: DE000000 06000100  DL CALL
  80003100: 01002008 06000200  VTX n=2 at 2 -> (1,-2,3) (4,5,-32768)
  80003108: 06000204 0006080A  TRI2 0 1 2, 3 4 5
  80003110: DA380007 06000300  MTX PROJ LOAD NOPUSH
      [     1.5000    -0.7500     0.0000     0.0000 ]
      [     0.0000     0.0000     0.0000     0.0000 ]
      [     0.0000     0.0000     0.0000     0.0000 ]
      [     0.0000     0.0000     0.0000     2.0000 ]
  80003118: DC080008 06000400  VIEWPORT scale (160,-110) trans (160,110)
  80003120: DF000000 00000000  ENDDL
80002010: E7000000 00000000
80002018: DE010000 80E00000  DL BRANCH
80E00000: ED004008 00500370  SCISSOR (1,2)-(320,220)
80E00008: F64FC36C 00004008  FILLRECT (1,2)-(319,219)
80E00010: E4029051 01004008  TEXRECT (1.00,2.00)-(10.25,20.25) tile 1
80E00018: 05020406 00000000  TRI1 1 2 3
80E00020: D8380002 00000040  POPMTX
80E00028: DC08000A 00000000  MOVEMEM idx 10
80E00030: DB020000 00000018  MOVEWORD
80E00038: FD100000 06000500  SETTIMG 06000500
80E00040: DF000000 00000000  ENDDL
)")));
}

TEST_F(Dumps, OfAListWithoutAnEndAreCut)
{
    // Three limits are needed. Nesting stops a list that calls itself, and a count of 20,000 stops
    // one that branches in a circle. In the third case the total of 200,000 has to end it.
    put(0x80002000, {0xDE000000, 0x80002000, 0xDF000000, 0});
    EXPECT_EQ(text_of(0x80002000).first, 13) << "it calls itself";
    put(0x80002000, {0xDE010000, 0x80002000});
    EXPECT_EQ(text_of(0x80002000).first, 20'000) << "it branches to itself";
    put(0x80002000, {0xDE000000, 0x80100000, 0xDE010000, 0x80002000});
    EXPECT_EQ(text_of(0x80002000).first, 200'000) << "it calls zeros for ever";
    // The command asks for 255 vertices from the last byte of memory on, and the next command
    // would lie at A0000000, outside it. Neither may be read.
    put(0x9FFFFFF8, {0x010FF000, 0x9FFFFFFF});
    EXPECT_EQ(text_of(0x9FFFFFF8).first, 1) << "the memory ends";
}

TEST_F(Dumps, ComeWithTheFirstTaskAfterTheirTime)
{
    DiagnosticOptions options;
    // The times are taken in the order written, one for each task. ram0 waits for second 2 and
    // gets its audio task; 0.5 is past by then, so ram1 comes with the graphics task that follows.
    // 99 is not reached, so there is no ram2.
    options.memory_dumps = parse_dump_ram_option(path("ram"), "2,0.5,99");
    options.list_dumps = parse_dump_dl_option(path("range"), "1-2.5");
    TaskDumps range(options);
    options = {};
    options.list_dumps = parse_dump_dl_option(path("single"), "1.5");
    TaskDumps single(options);
    put(0x80002000, {0xDF000000, 0});
    task->data = Ptr<void>(0x2000);

    for (const u32 seconds : {0, 1, 2, 3, 4})
        for (const u32 type : {miravon::audio_task, miravon::graphics_task}) {
            task->type = type;
            game::race_clock = f32(seconds);
            *Ptr<u32>(0x807FFFFC) = 0x41424330 + type;
            for (TaskDumps* const dumps : {&range, &single}) dumps->before_task(*task, seconds);
        }

    std::set<std::string> files;
    for (const auto& file : std::filesystem::directory_iterator(folder.path)) files.insert(file.path().filename());
    EXPECT_THAT(files, testing::ElementsAre("ram0.bin", "ram1.bin", "range.0", "range.1", "single"));
    // The file ends with the last word of the game's 8 MB, high byte first: 41424330 + 2 for an
    // audio task reads "ABC2".
    EXPECT_EQ(base::read_file(path("ram0.bin"))->substr(0x7FFFFC), "ABC2");
    EXPECT_EQ(base::read_file(path("ram1.bin"))->substr(0x7FFFFC), "ABC1");
    // 1.5 falls between the tasks, so the graphics task of second 2 is dumped. Its data pointer is
    // 2000, without the start of memory, but the list is read at 80002000.
    EXPECT_EQ(base::read_file(path("single")),
              "gfx task 80001000 data_ptr 00002000 at 2.00 s, race clock 2.000\n80002000: DF000000 00000000  ENDDL\n");
}

TEST_F(Dumps, AndOptionsTellWhatTheyCannotUse)
{
    // Gives false like the parsers that fail, so that one loop can check them all. The time 0 is
    // already due for a task at second 1.
    const auto dump_to = [&](const char* prefix) {
        DiagnosticOptions options;
        options.memory_dumps = {prefix, {0}};
        TaskDumps(options).before_task(*task, 1);
        return false;
    };
    // 180000000 has 33 bits and would become the valid 80000000 if it were cut to 32. "nan" reads
    // as a number, but no time compares with it.
    const std::pair<std::function<bool()>, const char*> cases[] = {
        {[] { return parse_address("--watch", "A0000000").has_value(); }, "--watch: A0000000 lies outside the game's memory"},
        {[] { return parse_address("--watch", "clock").has_value(); }, "--watch: \"clock\" is no hexadecimal address"},
        {[] { return parse_address("--watch", "180000000").has_value(); }, "is no hexadecimal address"},
        {[] { return parse_time_window("--profile", "3", "0").has_value(); }, "--profile: \"3 0\" is no delay"},
        {[] { return parse_time_window("--profile", "soon", "5").has_value(); }, "is no delay"},
        {[] { return !parse_dump_ram_option("ram", "1,,2").times.empty(); }, "--dump-ram: \"1,,2\" is no list"},
        {[] { return !parse_dump_ram_option("ram", "nan").times.empty(); }, "is no list"},
        {[] { return parse_dump_dl_option("list", "5-4").has_value(); }, "--dump-dl: \"5-4\" is no time"},
        {[&] { return dump_to("/nowhere/ram"); }, "[ram] can't write /nowhere/ram0.bin: No such file"},
    };
    for (const auto& [use, line] : cases) {
        testing::internal::CaptureStderr();
        EXPECT_FALSE(use()) << line;
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(line));
    }
    EXPECT_EQ(parse_address("--watch", "0x801543CC"), 0x801543CC);
}

TEST(GpuReport, SumsWhatWasDrawnAndShownWhileItCollected)
{
    Vantor::GpuProfile profile;
    profile.addRendered({100}, 1, 1);
    profile.start();
    // The other parts add up to 1 ms, so the frames take 6, 2 and 4 ms: 4 on average, and 12 ms of
    // 2 s are 0.6%. The frame of 100 ms came before start() and must not count.
    for (const double draws : {5, 1, 3}) profile.addRendered({0.5, 0.25, 0, 0.25, draws}, 2, 100);
    EXPECT_EQ(gpu_report(profile.stop(), 2),
              "[gpuprofile] render: 3 frames (1.5/s), mean 4.000 ms, median 4.000, p95 6.000, max 6.000\n"
              "[gpuprofile] render parts, mean ms: uploads 0.500, vertices 0.250, setup 0.000, framebuffer operations 0.250, "
              "draws 3.000, resolves 0.000; 2.0 framebuffers and 100 draw calls a frame\n"
              "[gpuprofile] present: no frames\n"
              "[gpuprofile] GPU busy 0.6% of 2 s\n");
}

}
