#include "app/run_settings.h"

#include "tests/folder.h"

#include <fstream>

#include <gtest/gtest.h>

using namespace dravik;

namespace {

class Scripts : public testing::Test {
    const TestFolder folder;

protected:
    const std::string path = folder.path / "script";

    void write(const std::string& text) { std::ofstream(path) << text; }
};

}

TEST_F(Scripts, GiveTheLastLineThatIsDue)
{
    write("# time buttons x y\n"
          "0.5 8000 nan 7\n"
          "\n"
          "2 0\n"
          "1 14000 -0.5\n");
    Script script;
    script.load("--input", path);
    const struct {
        f64 seconds;
        u32 buttons;
        f32 x, y;
    } cases[] = {{0.5, 0x8000, 0, 1}, {1.5, 0x14000, -0.5, 0}, {2.5, 0x14000, -0.5, 0}};
    for (const auto& expected : cases) {
        const ScriptLine* const line = script.active_line(expected.seconds);
        ASSERT_TRUE(line);
        EXPECT_EQ(line->buttons, expected.buttons);
        EXPECT_EQ(line->stick_x, expected.x);
        EXPECT_EQ(line->stick_y, expected.y);
    }
    EXPECT_FALSE(script.active_line(0.4));
    EXPECT_FALSE(script.active_line(ScriptClock().seconds())) << "the clock has not started";
}

TEST_F(Scripts, ComeFromTheCommandLine)
{
    write("0 1\n"
          "some text\n");
    const struct {
        std::vector<std::string> arguments;
        const char* message;
    } cases[] = {
        {{"--boot", "--window", "800", "--players", "2", "--pad", path, "--pad", path}, "--pad: line 2 of "},
        {{"--input", "/nowhere"}, "--input: can't open /nowhere\n"},
        {{"--bot"}, "Unknown option: --bot\n"},
        {{"--window"}, "--window: a value is missing\n"},
    };
    std::vector<RunSettings> settings;
    for (const auto& line : cases) {
        testing::internal::CaptureStderr();
        settings.push_back(read_command_line(line.arguments));
        EXPECT_TRUE(testing::internal::GetCapturedStderr().starts_with(line.message)) << line.message;
    }
    EXPECT_TRUE(settings[0].boot);
    EXPECT_EQ(settings[0].window_width, 800);
    EXPECT_EQ(settings[0].window_height, 1200);
    EXPECT_EQ(settings[0].player_limit, 2);
    EXPECT_EQ(settings[0].pads.size(), 2u);
    EXPECT_FALSE(settings[0].input.active_line(1)) << "a pad's lines are its own";
}
