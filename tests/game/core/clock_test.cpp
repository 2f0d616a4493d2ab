#include "cartridge/image.h"
#include "game/core/clock.h"
#include "game/core/devices/scheduler.h"
#include "game/core/devices/screen.h"
#include "tests/game/game.h"

using namespace game;

static void pass_ticks(u32 ticks)
{
    retrace_count += ticks;
    pacing->retraces += ticks;
    game_clock_update();
}

TEST_F(Game, ClockCountsFramesAndACountdown)
{
    ticks_per_second = 60.0f;
    seconds_per_tick = 0.25f;
    retrace_count = pacing->retraces = 1000;
    game_clock_init();
    EXPECT_EQ(clock_frame_seconds, 0.5f);
    EXPECT_TRUE(game_clock_timer_expired());

    game_clock_start_timer(0.99f);  // 59 ticks
    EXPECT_EQ(game_clock_remaining(), 59 * 0.25f);
    pass_ticks(10);
    EXPECT_TRUE(clock_frame_ticks == 5 && clock_frame_seconds == 5 * 0.25f && clock_timer_seconds == 2.5f);

    game_clock_pause();
    pass_ticks(10);
    EXPECT_TRUE(game_clock_remaining() == 49 * 0.25f && clock_timer_seconds == 2.5f);
    game_clock_resume();
    pass_ticks(48);
    EXPECT_FALSE(game_clock_timer_expired());
    pass_ticks(1);
    EXPECT_TRUE(game_clock_timer_expired());
    game_clock_add_time(1);
    EXPECT_EQ(game_clock_remaining(), 60 * 0.25f);
    game_clock_add_time(-2);
    EXPECT_EQ(game_clock_remaining(), -60 * 0.25f);

    s32 counted = 0;
    for (const auto& [before, meanwhile] : {std::pair{1, 0}, {1, 1}, {0, 0}, {2, 1}, {2, 0}, {2, 0}}) {
        pass_ticks(u32(before));
        retrace_count += meanwhile;
        counted += begun_console_frames();
    }
    EXPECT_EQ(counted, 5) << "in ten ticks, however they fall into frames";
}

static std::string shown;

namespace clock_models {

using namespace game;
constexpr Section section = Section::Added;
extern decltype(osViSetMode) set_mode;
GAME_ROUTINE(0x80900700, void, set_mode)(Ptr<OSViMode> mode)
{
    const OSViMode::Field &field = mode->fields[0], &second = mode->fields[1];
    char text[200];
    std::snprintf(text, sizeof text, "%u-%u x%u w%u, %u-%u y%u @%u, %u-%u @%u", mode->horizontal_start >> 16,
                  mode->horizontal_start & 0xFFFF, mode->x_scale, mode->width, field.vertical_start >> 16,
                  field.vertical_start & 0xFFFF, field.y_scale, field.origin, second.vertical_start >> 16,
                  second.vertical_start & 0xFFFF, second.origin);
    shown = text;
}

}

TEST_F(Game, PictureIsPlacedOnTheScreen)
{
    cartridge::write_to_memory();
    model(osViSetMode, clock_models::set_mode);
    const auto mode_after_two_pictures = [] {
        shown.clear();
        apply_pending_video_mode();
        EXPECT_EQ(shown, "");
        apply_pending_video_mode();
        return shown;
    };
    set_screen_offset(10, 10);  // before there is a mode
    EXPECT_EQ(mode_after_two_pictures(), "");

    tv_type = Television::Ntsc;
    EXPECT_EQ(vi_mode_index_for_tv_type(), 0);
    tv_type = Television::Mpal;
    EXPECT_EQ(vi_mode_index_for_tv_type(), 28);
    set_video_mode(true, 0, 320, 220);
    EXPECT_EQ(mode_after_two_pictures(), "108-748 x512 w320, 37-511 y1024 @640, 37-511 @640");

    set_screen_offset(8, -4);
    EXPECT_EQ(mode_after_two_pictures(), "116-756 x512 w320, 33-507 y1024 @640, 33-507 @640");
    set_screen_offset(72, -5);  // the right edge would lie on its limit
    EXPECT_EQ(mode_after_two_pictures(), "116-756 x512 w320, 32-506 y1024 @640, 32-506 @640");

    // Two fields that show every second line each, and lie two lines apart.
    video_modes[0].fields[1].origin = 1280;
    video_modes[0].control |= 0x40;
    set_video_mode(false, 0, 640, 220);
    EXPECT_EQ(ticks_per_second, 50.0f);
    EXPECT_EQ(mode_after_two_pictures(), "116-756 x512 w1280, 32-506 y1024 @1280, 34-508 @2560");
}
