/*
 * Checks which frame rate wins in manual mode and what is logged about it: the game's own choice
 * comes before the player's, a manual 50 is raised to 60, and the video rate does not fall below
 * 60 Hz even at 30 fps. The cases build on each other, as the second repeats the first and must
 * log nothing.
 */
#include "enhancements/frame_rate.h"
#include "game/hooks.h"
#include "settings/settings.h"
#include "tests/host.h"

using FrameRate = Machine;

TEST_F(FrameRate, FollowsThePlayerAndTheDisplay)
{
    const struct {
        u32 chosen, manual, rate;
        const char* line;
    } cases[] = {{30, 0, 30, "[frame rate] 30 fps, VI 60 Hz (display 144 Hz)\n"},
                 {30, 0, 30, ""},
                 {0, 50, 60, "[frame rate] 60 fps, VI 60 Hz (display 144 Hz)\n"},
                 {0, 120, 120, "[frame rate] 120 fps, VI 120 Hz (display 144 Hz)\n"},
                 {60, 120, 60, "[frame rate] 60 fps, VI 60 Hz (display 144 Hz)\n"}};
    for (int i = 0; i < 2; ++i) host.screens.pop();  // then the renderer has told the display's rate
    dravik::pace_the_game();
    dravik::frame_rate = dravik::FrameRate::Manual;
    for (const auto& expected : cases) {
        dravik::game_frame_rate = expected.chosen;
        dravik::manual_frame_rate = expected.manual;
        testing::internal::CaptureStderr();
        EXPECT_EQ(dravik::frame_rate_hook(), expected.rate);
        EXPECT_EQ(testing::internal::GetCapturedStderr(), expected.line);
        EXPECT_EQ(dravik::get_game_frame_rate(), expected.rate);
    }
}
