/*
 * Boots the demonstration cartridge on a fake host at three frame rates and checks the pace of
 * frames, the clock, the controller and the pictures shown. A replaced draw_frame runs on the
 * game's side and records one SeenFrame per call, and the twentieth fulfils a promise that the
 * test waits for. The records are shared without a lock, so they are read only after the game's
 * threads have stopped.
 */
#include "cartridge/image.h"
#include "game/boot/scheduler.h"
#include "game/boot/screen.h"
#include "game/boot/start.h"
#include "game/core/controllers.h"
#include "game/core/frame.h"
#include "game/core/game_loop.h"
#include "game/hooks.h"
#include "os/cartridge.h"
#include "tests/game/game.h"
#include "tests/host.h"

#include <future>
#include <list>
#include <set>

using namespace game;
using namespace std::chrono_literals;

namespace {

struct SeenFrame {
    u32 ticks, retraces, in_flight, held;
    f32 seconds;
};

std::vector<SeenFrame> frames;
std::promise<void> enough_frames;

}

namespace models {

using namespace game;
constexpr Section section = Section::Added;

extern Routine<void(s32)> note_frame;
GAME_ROUTINE(0x80900500, void, note_frame)(s32)
{
    player_count = 1;
    frames.push_back({retrace_count, screen_retraces, frames_in_flight, player_inputs[0].input.held, clock_frame_seconds});
    // Frames go on after the twentieth until the threads stop, and a promise may be fulfilled only
    // once, so this must test for equality.
    if (frames.size() == 20) enough_frames.set_value();
}

}

namespace {

// What the demonstration cartridge has no code for does nothing.
class Boot : public Game {
    std::list<Instead> silent;
    std::vector<u8> image;

protected:
    FakeHost host;

    void SetUp() override
    {
        Game::SetUp();
        // Each cartridge routine without a replacement gets one that returns 0, so that the boot
        // can pass through calls to code the demonstration cartridge does not hold.
        for (const RoutineBase* routine = RoutineBase::first; routine; routine = routine->next)
            if (routine->origin == Origin::Cartridge && !routine->instead)
                silent.emplace_back(*routine, [](u8*, zarn_context* cpu) { cpu->r[reg::v0] = 0; });
        model(draw_frame, models::note_frame);

        image = cartridge::build_image();
        miravon::cartridge = image;
        game_is_running = true;
        ASSERT_TRUE(start_devices(host));
    }

    void TearDown() override
    {
        game_is_running = false;
        stop_devices();
        miravon::cartridge = {};
        dravik::frame_rate_hook = [] { return 30u; };
        // The replacements must go before the base class tears down the game they were put into.
        silent.clear();
        Game::TearDown();
    }

    void run_frames()
    {
        frames.clear();
        // Each run needs a new promise, since the old one has already been fulfilled.
        enough_frames = {};
        start_memory();
        // This and the next two settings are the state that boot_entry expects to find: the start
        // of the game copied to memory, the television type and the memory size.
        copy_from_cartridge(0x1000, Ptr<void>(0x80000400), 1 << 20);
        tv_type = Television::Ntsc;
        Global<u32>(0x80000318) = 8 << 20;
        boot_entry();
        EXPECT_EQ(enough_frames.get_future().wait_for(10s), std::future_status::ready);
        EXPECT_TRUE(stop_threads(2s));
    }
};

}

TEST_F(Boot, FramesFollowEachOther)
{
    host.draw = [] { std::this_thread::sleep_for(1ms); };
    host.inputs[0] = HostInput{.buttons = 0x8000};
    host.connected[0].connected_device = ConnectedDevice::Controller;
    const struct {
        u32 rate, screen_rate, frame_retraces;
    } cases[] = {{30, 60, 2}, {60, 60, 1}, {120, 120, 1}};
    // Static because the hook below is a lambda without captures.
    static u32 rate;
    for (const auto& expected : cases) {
        rate = expected.rate;
        dravik::frame_rate_hook = [] { return rate; };
        set_vi_refresh_rate(expected.screen_rate);
        run_frames();

        // A busy PC draws some frames late, but not most.
        std::vector<u32> intervals;
        for (std::size_t i = 5; i < frames.size(); ++i) intervals.push_back(frames[i].retraces - frames[i - 1].retraces);
        std::ranges::sort(intervals);
        // The median ignores a few late frames. The first five are left out of it, as the game is
        // still starting.
        EXPECT_EQ(intervals[intervals.size() / 2], expected.frame_retraces) << rate;

        const SeenFrame &first = frames[5], &last = frames[19];
        // Ticks keep to 60 a second at any screen rate: at 120, 14 retraces make 7 ticks.
        EXPECT_NEAR(last.ticks - first.ticks, (last.retraces - first.retraces) * 60 / expected.screen_rate, 1) << rate;
        EXPECT_GE(last.seconds * f32(expected.screen_rate), f32(expected.frame_retraces) - 0.01f) << rate;
        for (const SeenFrame& frame : frames) EXPECT_LE(frame.in_flight, 2u);
        EXPECT_EQ(last.held, 1u);
    }

    // The screen was black until the second picture. From then on two pictures take turns.
    std::vector<VideoRegisters> screens;
    while (const auto screen = host.screens.try_pop()) screens.push_back(*screen);
    std::set<u32> pictures;
    // A horizontal_start of zero means a black screen, so its origin is not counted. The set spans
    // all three boots, which must therefore use the same two pictures.
    for (const VideoRegisters& screen : screens)
        if (screen.horizontal_start) pictures.insert(screen.origin);
    EXPECT_EQ(screens.front().horizontal_start, 0u);
    EXPECT_EQ(pictures.size(), 2u);
}
