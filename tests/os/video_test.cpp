/*
 * Checks what the video and sound devices make of the game's calls. The game's side sets a mode, a
 * framebuffer or an event, the device thread hands registers to the host at its retraces, and the
 * tests take them from there or count the messages that arrive. Where exact times matter, the
 * clocks are driven by hand with made-up times, and the device is stopped first if it would send
 * messages of its own.
 */
#include "base/semaphore.h"
#include "os/device_threads.h"
#include "tests/host.h"

namespace {

using namespace miravon;
using namespace std::chrono_literals;

class Video : public Machine {
protected:
    const Ptr<OSViMode> mode{free_memory};

    void SetUp() override
    {
        Machine::SetUp();
        // Without it the device shows blank pictures instead of the game's.
        game_is_running = true;
        mode->control = 0x311E;
        mode->width = 320;
        mode->horizontal_start = 0x6C02EC;
        // Is added to the framebuffer's address: 640 is 0x280, so 0x80200000 is shown from
        // 0x200280.
        mode->fields[0].origin = 640;
        osViSetMode(mode);
    }

    // What the renderer is told two retraces after the game's last call.
    VideoRegisters registers()
    {
        // Old pictures are dropped and pop waits for new ones. The first of the four may still
        // show what was set before the call, so the last one counts.
        while (host.screens.try_pop()) {}
        VideoRegisters last{};
        for (int i = 0; i < 4; ++i) last = host.screens.pop().value();
        return last;
    }
};

}

TEST_F(Video, ShowsWhatTheGameSet)
{
    osViSwapBuffer(Ptr<void>(0x80200000));
    osViBlack(1);
    VideoRegisters shown = registers();
    EXPECT_EQ(shown.origin, 0x200280u);
    EXPECT_EQ(shown.width, 320u);
    // Black is made by a horizontal start of zero. The mode keeps its own value, which comes back
    // when black is turned off.
    EXPECT_EQ(shown.horizontal_start, 0u);
    EXPECT_EQ(osViGetCurrentFramebuffer().address, 0x80200000);

    osViBlack(0);
    EXPECT_EQ(registers().horizontal_start, 0x6C02ECu);
}

TEST_F(Video, ChangesItsFeatures)
{
    const struct {
        // Taken bit by bit, 0x02 clears 8, 0x08 clears 4 and 0x20 clears 0x10, so 0xAA turns
        // 0x311E into 0x3102. 0x40 sets 0x10000 and clears 0x100, unless 0x80 is there too.
        u32 features, control;
    } cases[] = {{0x01, 0x311E}, {0x02, 0x3116}, {0x41, 0x1301E}, {0xC0, 0x311E}, {0xAA, 0x3102}};
    for (const auto& expected : cases) {
        // Brings back the mode's own control, or features of the last case would carry over.
        osViSetMode(mode);
        osViSetSpecialFeatures(expected.features);
        EXPECT_EQ(registers().status, expected.control) << std::hex << expected.features;
    }
}

// The test moves the clock.
TEST_F(Video, BeatsTheGamesTime)
{
    const std::chrono::steady_clock::time_point start{};
    for (const u32 rate : {60u, 144u}) {
        RetraceClock clock(start, rate);
        u32 count = 0;
        f64 seconds = 0;
        // Each advance comes a microsecond after its retrace is due. At 60 that gives 60 steps of
        // about a sixtieth, which must add up to one second.
        for (auto now = clock.next(); now < start + 1s; now = clock.next()) ++count, seconds += clock.advance(now + 1us);
        EXPECT_EQ(count, rate);
        EXPECT_NEAR(seconds, 1, 1e-6);

        // The clock jumps from about 1 s to 3.001 s. One call gives the whole gap, and the
        // tolerance of 0.02 covers a period at 60, about 0.017.
        EXPECT_NEAR(clock.advance(start + 3s + 1ms), 2, 0.02) << "one stands for all that are missed";
        EXPECT_GT(clock.next(), start + 3s + 1ms);
    }
}

TEST_F(Video, BeatsAtTheRateThatIsSet)
{
    const Ptr<MessageQueue> queue{free_memory + 0x100};
    create_queue(*queue, Ptr<Message>(free_memory + 0x200), 1000);
    const auto start = std::chrono::steady_clock::now();
    set_vi_refresh_rate(5);
    osViSetEvent(queue, Message(666u), 1);
    for (int i = 0; i < 3; ++i) ASSERT_TRUE(wait_for_message(*queue));  // two may come at once, that of now and that of before
    // At 5 retraces a second they are 200 ms apart. Even if the first two messages come together,
    // the third needs one full interval.
    EXPECT_GE(std::chrono::steady_clock::now() - start, 200ms);
}

TEST_F(Video, TellsTheGameOfEverySoManyRetraces)
{
    const Ptr<MessageQueue> queue{free_memory + 0x100};
    create_queue(*queue, Ptr<Message>(free_memory + 0x200), 1000);
    osViSetEvent(queue, Message(666u), 4);
    static std::atomic<u32> retraces;
    // Being static, it keeps its value when the test is repeated in one process.
    retraces = 0;
    static base::Semaphore twenty_retraces;
    host.after_retrace = [] {
        // Compares with exactly 20, so later retraces don't release the semaphore again.
        if (++retraces == 20) twenty_retraces.release();
    };
    twenty_retraces.acquire();
    // Stopped before counting, so that neither the messages nor the retraces can grow in between.
    devices().video.stop();
    u32 count = 0;
    while (try_receive(*queue)) ++count;
    // 20 retraces make 5 messages; one more or less depends on where the count of four began.
    EXPECT_NEAR(count, retraces / 4, 1);
}

TEST_F(Video, AsksForSoundAsItIsPlayed)
{
    const Ptr<MessageQueue> queue{free_memory + 0x100};
    create_queue(*queue, Ptr<Message>(free_memory + 0x200), 1000);
    osSetEventMesg(OSEvent::Audio, queue, Message(1u));
    osAiSetFrequency(24000);
    // At 4 bytes a frame these 960 bytes are 240 frames, a hundredth of a second at 24000, hence
    // about 100 requests a second below.
    osAiSetNextBuffer(Ptr<void>(0x80100000), 24000 * 4 / 100);
    EXPECT_TRUE(wait_for_message(*queue));

    // From here on the test beats the time itself.
    devices().video.stop();
    const auto buffers_per_second = [&] {
        while (try_receive(*queue)) {}
        SoundClock clock;
        // Sixty steps of a sixtieth are one second for the clock, however fast the loop runs.
        for (int retrace = 0; retrace < 60; ++retrace) clock.advance(host, 1.0 / 60);
        u32 count = 0;
        while (try_receive(*queue)) ++count;
        return count;
    };
    EXPECT_NEAR(buffers_per_second(), 100, 1);
    host.frames_remaining = 24000;
    EXPECT_EQ(buffers_per_second(), 0u) << "a second of sound is waiting";
}

TEST_F(Video, IsBlankUntilAGameRuns)
{
    game_is_running = false;
    while (host.blank_pictures.try_pop()) {}
    const auto first = host.blank_pictures.pop(), second = host.blank_pictures.pop();
    // The two pictures take turns, and which comes first is open. Exclusive or gives the same
    // value in either order.
    EXPECT_EQ(first->address ^ second->address, 0x80700000 ^ 0x80725800);
    // The mask drops the low 19 bits, so both blank pictures, at 0x700000 and 0x725800, give the
    // same result.
    EXPECT_EQ(registers().origin & ~0x7FFFFu, 0x700000u);
}
