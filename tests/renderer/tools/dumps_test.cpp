/*
 * Checks what the frame dumper writes to its folder: the pictures, the list of presents, the
 * records of what was drawn, and the counts of triangle sides. Most tests make a dumper through
 * the environment, hand it pictures or workloads, end it, and then read the files themselves or
 * through a Python script. Ending the dumper comes first because the files are complete only then.
 * The tests of the records build workloads from display lists or raw rasteriser commands and
 * compare the text line by line, with a picture drawn at twice its size.
 */
#include "renderer/tools/dumps/frame_dumper.h"
#include "renderer/tools/dumps/frame_records.h"
#include "renderer/tools/dumps/triangle_sides.h"
#include "tests/folder.h"
#include "tests/output_of.h"
#include "tests/renderer/record/recorder.h"

#include <fcntl.h>
#include <numbers>
#include <poll.h>
#include <random>
#include <sys/stat.h>
#include <unistd.h>

namespace Vantor {

using testing::HasSubstr;

// The second word chooses what the script prints: the raw pixels, a line for each picture, or the
// records of the draws.
static std::istringstream readDump(const base::Path& folder, const std::string& what)
{
    return output_of("/usr/bin/python3 tests/renderer/tools/frame_dump.py " + folder.string() + " " + what);
}

// The folder is unset again at once, so that a later createFromEnvironment finds none. The other
// two are set anew by every call, so no limit from an earlier case lives on.
static std::unique_ptr<FrameDumper> createDumper(const base::Path& folder, const char* seconds = "", const char* rate = "")
{
    setenv("VANTOR_FRAME_DUMP", folder.c_str(), true);
    setenv("VANTOR_FRAME_DUMP_SECONDS", seconds, true);
    setenv("VANTOR_FRAME_DUMP_RATE", rate, true);
    std::unique_ptr<FrameDumper> dumper = FrameDumper::createFromEnvironment();
    unsetenv("VANTOR_FRAME_DUMP");
    return dumper;
}

class FrameDump : public testing::Test {
protected:
    const TestFolder folder;
    // Neither a nor b exists beforehand, so the dumper has to make both.
    const base::Path dump = folder.path / "a/b";
    std::unique_ptr<FrameDumper> dumper;

    void create(const char* seconds = "", const char* rate = "") { dumper = createDumper(dump, seconds, rate); }
};

// Colours that move on from picture to picture. Each square of `size` pixels has them on average.
template <class Channel> static std::vector<u8> paint(u32 width, u32 height, u32 size, u32 time, std::string& expected)
{
    // Three unused pixels end each row, so whoever takes the width for the pitch reads shifted
    // rows.
    std::vector<Channel> pixels(std::size_t(width + 3) * height * 4);
    for (u32 y = 0; y < height; ++y)
        for (u32 x = 0; x < width; ++x)
            for (u32 channel = 0; channel < 4; ++channel) {
                const u32 column = x / size, row = y / size;
                const u8 color = u8(channel == 0 ? column + time : channel == 1 ? row * 9 - time : column * row);
                // Only whole squares count: 1281 by 13 pixels in squares of 3 make 427 by 4, and
                // the thirteenth row is left over.
                if (channel < 3 && x % size == 0 && y % size == 0 && column < width / size && row < height / size)
                    expected += char(color);
                // The largest step that stays within 0 to 255 both ways. Colour 200 gives 55, so
                // neighbours get 145 and 255, and their mean is 200 again. A reader that takes one
                // pixel instead of the mean is found out.
                const u8 contrast = std::min<u8>(color, u8(255 - color));
                const u8 uneven = size == 2 ? u8(x % 2 ? color + contrast : color - contrast) : color;
                // A deep channel has the colour in its high byte. The low byte is full so that
                // rounding up would show: colour 0 becomes 0x00FF and has to come out as 0, not 1.
                pixels[(std::size_t(y) * (width + 3) + x) * 4 + channel] =
                    Channel(sizeof(Channel) == 2 ? uneven << 8 | 0xFF : uneven);
            }
    const std::span bytes = std::as_bytes(std::span(pixels));
    const u8* const begin = reinterpret_cast<const u8*>(bytes.data());
    return {begin, begin + bytes.size()};
}

TEST_F(FrameDump, HasThePicturesThatWereShown)
{
    create();
    std::string expected;
    for (u32 i = 0; i < 34; ++i) {
        // The smallest divisor that brings the width down to 640 or less: 2 for 1280, 3 for 1281
        // and 1 for 640.
        const u32 width = i < 31 ? 1280 : i < 33 ? 1281 : 640, height = 13, size = (width + 639) / 640;
        const bool isDeep = i % 2;
        const std::vector<u8> pixels =
            isDeep ? paint<u16>(width, height, size, i, expected) : paint<u8>(width, height, size, i, expected);
        dumper->noteShown({pixels.data(), width, height, (width + 3) * (isDeep ? 8 : 4), isDeep, i + 100, i % 3, 3, i / 3});
    }
    dumper.reset();
    EXPECT_TRUE(readDump(dump, "pixels").str() == expected);
    std::istringstream list = readDump(dump, "pictures");
    std::ifstream presents(dump / "presents.tsv");
    for (u32 i = 0; i < 34; ++i) {
        u32 width, height, index, count, dropped, present, isDelta, workload;
        u64 time;
        list >> width >> height >> index >> count >> dropped >> present >> time >> isDelta;
        EXPECT_EQ(std::tuple(width, height, index, count, dropped, present), std::tuple(i < 31   ? 640
                                                                                        : i < 33 ? 427
                                                                                                 : 640,
                                                                                        i < 31   ? 6
                                                                                        : i < 33 ? 4
                                                                                                 : 13,
                                                                                        i % 3, 3, 0, i + 100));
        // Not marked as a delta are the first picture, the one 30 after it, and pictures 31 and
        // 33, whose size differs from the one before.
        EXPECT_EQ(isDelta, i != 0 && i != 30 && i != 31 && i != 33) << i;
        presents >> present >> index >> count >> workload;
        EXPECT_EQ(std::tuple(present, index, count, workload), std::tuple(i + 100, i % 3, 3, i / 3));
    }
}

// The disk is a pipe that nobody empties at first.
TEST_F(FrameDump, LeavesPicturesOutRatherThanWait)
{
    ASSERT_EQ(mkfifo((folder.path / "frames.bin").c_str(), 0600), 0);
    // The reading end opens first, and without blocking, because opening a pipe for one direction
    // otherwise waits until somebody opens the other.
    const int pipe = open((folder.path / "frames.bin").c_str(), O_RDONLY | O_NONBLOCK);
    std::unique_ptr<DumpWriter> writer = DumpWriter::create(folder.path);
    std::mt19937 random(1);
    // Noise hardly gets smaller when packed, so each picture keeps the pipe busy with about 120000
    // bytes.
    std::vector<u8> noise(200 * 200 * 3);
    std::ranges::generate(noise, [&] { return u8(random()); });
    const auto show = [&](u64 present) { writer->addPicture({.width = 200, .height = 200, .present = present}, noise, 0); };

    std::string written;
    // Waits for data without a time limit and takes up to 4096 bytes. It returns false at the end
    // of the pipe, which comes once the writer has closed it.
    const auto readOn = [&] {
        pollfd ready{pipe, POLLIN, 0};
        poll(&ready, 1, -1);
        char part[4096];
        const ssize_t size = read(pipe, part, sizeof part);
        written.append(part, std::size_t(std::max<ssize_t>(size, 0)));
        return size != 0;
    };
    // When the first bytes arrive, the writer is busy with picture 0. From here on it is known how
    // many pictures have to wait.
    show(0);
    readOn();
    for (u64 i = 1; i < 70; ++i) show(i);
    while (written.size() < 2 * noise.size()) readOn();
    for (const u64 present : {70, 71}) show(present);
    // The writer still has pictures to pass on while it ends, and it is this thread that empties
    // the pipe. Ending it here would leave both waiting for each other.
    std::thread end([&] { writer.reset(); });
    while (readOn()) {}
    end.join();
    close(pipe);

    // The name frames.bin belongs to the pipe in the outer folder, so the bytes go to a real file
    // in a folder of their own.
    std::filesystem::create_directory(dump.parent_path());
    std::ofstream(dump.parent_path() / "frames.bin") << written;
    std::istringstream list = readDump(dump.parent_path(), "pictures");
    std::vector<std::pair<u32, u32>> dropped;
    for (std::string line; std::getline(list, line);) {
        u32 before, present;
        // The first four columns go into present just to be passed over. The fifth is the number
        // dropped before this picture, the sixth its present.
        std::istringstream(line) >> present >> present >> present >> present >> before >> present;
        if (before) dropped.emplace_back(present, before);
    }
    // Of pictures 1 to 69, 64 found room behind picture 0 and the last 5 did not. The next one
    // that was taken, 70, tells of them.
    EXPECT_THAT(dropped, testing::ElementsAre(std::pair(70, 5)));
}

TEST_F(FrameDump, IsOnlyMadeWhereItCanBeWritten)
{
    EXPECT_FALSE(FrameDumper::createFromEnvironment());
    EXPECT_FALSE(createDumper(""));

    testing::internal::CaptureStderr();
    // A plain file named a is in the way of the folder a/b.
    std::ofstream(folder.path / "a") << "no folder";
    create();
    EXPECT_FALSE(dumper);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("VANTOR_FRAME_DUMP: can't write to " + dump.string()));

    testing::internal::CaptureStderr();
    // With the largest number as its second argument the writer gives up frames at the first
    // picture, though it still lists the present. The temporary ends with the statement, so its
    // message is out before it is fetched.
    DumpWriter::create(folder.path, ~std::uintmax_t(0))->addPicture({.width = 1, .height = 1}, {1, 2, 3}, 0);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("VANTOR_FRAME_DUMP: stopped writing frames"));
    EXPECT_EQ(std::filesystem::file_size(folder.path / "frames.bin"), 0);
    EXPECT_GT(std::filesystem::file_size(folder.path / "presents.tsv"), 0);
}

TEST_F(FrameDump, KeepsToItsTimeAndRate)
{
    // A time that can't be read still lets pictures through, and a rate that is negative or no
    // number counts as 0. A start at 1000 seconds is never reached here. The first case fills
    // presents.tsv, so the second holds only if a new dumper empties it.
    const struct {
        const char *seconds, *rate;
        bool hasPicture;
        u32 displayRate;
    } cases[] = {{"0-1000", "30", true, 30}, {"1000", "-30", false, 0}, {"0-1000", "thirty", true, 0}, {"soon", "", true, 0}};
    const std::vector<u8> pixel(4);
    for (const auto& [seconds, rate, hasPicture, displayRate] : cases) {
        create(seconds, rate);
        EXPECT_EQ(dumper->displayRate(), displayRate) << rate;
        dumper->noteShown({pixel.data(), 1, 1, 4, false, 0, 0, 1, 0});
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        dumper->noteShown({pixel.data(), 1, 1, 4, false, 0, 0, 1, 0});
        dumper.reset();
        EXPECT_EQ(std::filesystem::file_size(dump / "presents.tsv") > 0, hasPicture) << seconds;
    }
}

// A cleared picture, a triangle, and a picture beside it.
class FrameRecords : public Recorder {
protected:
    static constexpr PictureScale picture_scale{320, {2, 2}, 480};
    static constexpr DrawSettings drawing{.resolutionScale = {2, 2}};

    Workload& draw(const Matrix& place, const List& more = {})
    {
        constexpr u32 matrix = free + 64;
        List commands = scene();
        write(matrix, place);
        // A matrix acts on vertices that are loaded after it, so it goes in before the last
        // command of the scene. The commands in more come later and can still change the cycle
        // type or load the vertices anew.
        commands.insert(commands.end() - 1, list::matrix(matrix, list::load));
        return record(List{list::colorImage(picture), list::fill_cycle, list::fillRect(0, 0, 319, 239)} + commands +
                      List{list::otherMode(0, 0), list::no_texture} + more + List{list::triangle(0, 1, 2)} +
                      list::texRect(40 * 4, 30 * 4, 80 * 4, 50 * 4));
    }
    static std::string textOf(const Workload& workload, const Matches* matches = nullptr)
    {
        std::string text = describeWorkload(workload, matches);
        appendDrawn(text, 3, {workload, 0.5f, drawing, {&picture_scale, 1}});
        return text;
    }
};

TEST_F(FrameRecords, TellWhatWasDrawnWhere)
{
    draw(identity);
    draw(Matrix4::translation(2, 0, 0));
    FrameMatcher matcher;
    matcher.match(workloads[1], workloads[0]);
    // The unmoved triangle spans columns 160 to 480 of the doubled picture, and the move by 2
    // units shifts it by 5. The rectangle from 40,30 to 80,50 is simply doubled to 80,60 and
    // 160,100.
    EXPECT_EQ(textOf(workloads[1], &matcher.lastMatches()),
              "F\t1\t1\n"
              "W\t1\t0\t1\t1\n"
              "C\t1\t0\t0\tF\t0\t2\t-\t-\t-\t-\t-\t-\t-\t0\t-\t0\t-\t0.00,0.00,319.75,239.75\n"
              "C\t1\t0\t1\tO\t1\t1\t1\t1\t1\t1\t1\t-\t-\t0\t-\t0\t-\t-\n"
              "C\t1\t0\t2\tR\t2\t2\t-\t-\t-\t-\t-\t-\t-\t0\t-\t0\t-\t40.00,30.00,80.00,50.00\n"
              "R\t3\t0.5000\n"
              "B\t1\t0\t00100000\t640\t480\t640\t480\n"
              "D\t1\t0\t0\t0\t640\t480\n"
              "D\t1\t1\t165\t120\t485\t360\n"
              "D\t1\t2\t80\t60\t160\t100\n");
    EXPECT_THAT(textOf(workloads[1]), HasSubstr("W\t1\t-\t0\t1\n"));
    EXPECT_FALSE(countTriangleSides(workloads[1])) << "nothing is drawn in perspective";
    // The fill cycle is set after the other mode, so it holds for the triangle, which still has to
    // be an O and not an F.
    EXPECT_THAT(textOf(draw(identity, {list::fill_cycle})),
                AllOf(HasSubstr("\tO\t1\t1\t"), HasSubstr("D\t2\t1\t160\t120\t480\t360\n")))
        << "only rectangles are cleared";
}

TEST_F(FrameRecords, TellWhereTheRasteriserGotTriangles)
{
    // Edges are in 16.16 fixed point and rows in quarter pixels. Columns 40 to 200 and rows 20 to
    // 180 double to the 80, 40, 400, 360 expected below.
    constexpr u32 right = 200 << 16, left = 40 << 16;
    const List commands{list::colorImage(picture),
                        {0xED000000, 320 << 14 | 240 << 2},
                        list::otherMode(0, 0),
                        list::no_texture,
                        {0xC8000000 | 180 * 4, 100 * 4 << 16 | 20 * 4},
                        {right, 0},
                        {left, 0},
                        {0, 0},
                        list::full_sync};
    write(free, commands);
    state.runRDPCommands(free, free + u32(std::span(commands).size_bytes()));
    const std::string text = textOf(workloads.back());
    EXPECT_THAT(text, HasSubstr("C\t0\t0\t0\tT\t0\t1\t-\t-\t-\t-\t-\t-\t-\t0\t-\t0\t-\t-\n"));
    EXPECT_THAT(text, HasSubstr("D\t0\t0\t80\t40\t400\t360\n"));
}

TEST_F(FrameRecords, FollowAPerspective)
{
    constexpr u32 lens = free + 128;
    // This lens makes w equal to -z. A point at x = -64 and z = -64 gets x / w = -1, which is the
    // left edge of the screen.
    write(lens, Matrix{{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, -1}, {0, 0, -2, 0}}}});
    const List look{list::matrix(lens, list::projection | list::load), list::vertices(0x8200, 4)};

    draw(identity);
    const Workload& beside = draw(Matrix4::translation(-64, 0, -64), look);
    EXPECT_THAT(textOf(beside), HasSubstr("D\t1\t1\t0\t0\t320\t480\n"));
    std::array<u32, 60> sides{};
    sides[20] = 1;
    EXPECT_EQ(countTriangleSides(beside), sides) << "its middle lies on the left edge";

    // The quarter turn puts one corner at a depth of 96 and another behind the camera. The far one
    // shows at column 320 + 320 * 16 / 96 = 373, and towards the camera the triangle runs out at
    // the right border, 640.
    const Workload& clipped = draw(Matrix4::rotationY(std::numbers::pi_v<f32> / 2) * Matrix4::translation(16, 0, -32), look);
    EXPECT_THAT(textOf(clipped), HasSubstr("D\t2\t1\t373\t80\t640\t480\n")) << "one corner lies behind the camera";
    EXPECT_FALSE(countTriangleSides(clipped));
}

TEST_F(FrameRecords, AreWrittenFromTheFirstPictureOn)
{
    constexpr u32 lens = free + 128;
    write(lens, Matrix{{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, -1}, {0, 0, -2, 0}}}});
    const Workload& workload =
        draw(Matrix4::translation(-64, 0, -64), {list::matrix(lens, list::projection | list::load), list::vertices(0x8200, 4)});
    const DrawnFrame frame{workload, 0.5f, drawing, {&picture_scale, 1}};
    const TestFolder folder;
    std::unique_ptr<FrameDumper> dumper = createDumper(folder.path);
    const std::vector<u8> pixel(4);
    // Each round notes the workload and its drawing before the picture. Those of the first round
    // come before any picture, so two copies remain in the draws, and the sides begin with number
    // 2.
    for (int i = 0; i < 3; ++i) {
        dumper->noteWorkload(workload, nullptr);
        dumper->noteDrawn(frame);
        dumper->noteShown({pixel.data(), 1, 1, 4, false, 0, 0, 1, 0});
    }
    dumper.reset();

    std::string expected = describeWorkload(workload, nullptr);
    appendDrawn(expected, 0, frame);
    EXPECT_EQ(readDump(folder.path, "draws").str(), expected + expected);
    std::ifstream sides(folder.path / "sides.tsv");
    for (const u32 expectedNumber : {2, 3}) {
        u64 number = 0, time = 0;
        std::array<u32, 60> counts{};
        sides >> number >> time;
        for (u32& count : counts) sides >> count;
        EXPECT_EQ(number, expectedNumber);
        EXPECT_EQ(counts, countTriangleSides(workload));
    }
}

}
