/*
 * Drives a workload queue and a present queue against a fake GPU, display and clock, and checks
 * which pictures are drawn and shown, in what order and when. Each play pushes a workload and then
 * the present that shows it, joined by one shared progress. The queues call back into the fake
 * from threads of their own, and it notes ids, weights and sleeps for the test to compare. A test
 * that holds the display back has to release it before the queues can end. The workload queue
 * refers to the present queue, so it is built second and ended first.
 */
#include "renderer/present/queues/workload_queue.h"
#include "tests/thread_count.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

using namespace Vantor;
using namespace std::chrono_literals;

namespace {

// Draws and shows nothing, but looks at what it is asked for. Like most drivers it has one queue, which `show` keeps to itself.
// Its time only passes where a test says so, so a busy processor changes nothing.
class FakeGpu : public FrameDrawer, public Screen, public Timekeeper {
    // Held by the drawing of a workload and by show, also while show waits, so a display that
    // blocks there stops drawing too. acquire does not take it, and drawing goes on meanwhile.
    std::mutex queue;
    mutable std::atomic<std::chrono::milliseconds> time = 0ms;
    // The fixture is built on the thread that runs the test, which plays the game; wait tells the
    // game from the queues' threads by this.
    const std::thread::id game = std::this_thread::get_id();

    void waitWhile(const std::atomic<bool>& waits)
    {
        if (!waits) return;
        // The clock jumps ahead, so whoever measures this call sees a long one although hardly any
        // real time has passed.
        pass(longWait);
        // Counted before the thread stands still, since block polls it to learn that one has
        // arrived.
        ++blocks;
        // Returns at once if the flag was cleared in the meantime, so a release that comes just
        // before is not missed.
        waits.wait(true);
    }
    void waitFor(std::chrono::milliseconds duration)
    {
        const auto end = time.load() + duration;
        // Each pass wakes the thread, which looks at the clock again. With steps of 16 ms, a wait
        // of 33 ms ends at the third, at 48 ms.
        for (auto now = time.load(); now < end; now = time) time.wait(now);
    }

public:
    void pass(std::chrono::milliseconds duration) const
    {
        // A duration has no atomic addition, so the exchange is tried again with the newer time
        // until no other thread came between. Two passes at once both count.
        for (auto before = time.load(); !time.compare_exchange_weak(before, before + duration);) {}
        time.notify_all();
    }

    std::atomic<u64> drawnWorkload = 0, shownWorkload = 0;
    // show counts a frame before it waits, so shownFrames includes one that still blocks there.
    std::atomic<u32> shownFrames = 0, overdrawnFrames = 0, blocks = 0;
    std::atomic<bool> acquireWaits = false, showWaits = false;
    std::chrono::milliseconds longWait = 1s;
    u32 displayRate = 0;
    std::atomic<std::chrono::milliseconds> acquireTime = 0ms, showTime = 0ms;
    mutable std::atomic<std::chrono::milliseconds> lostTime = 0ms;  // of the game, which waited for the display
    std::chrono::milliseconds drawTime{0};                          // of its own
    std::chrono::microseconds delay{0};                             // of the real one, which lets the other threads get ahead
    // Gets one entry for each draw, in step with drawnWorkloads. The tests read both when no
    // workload is left undrawn.
    std::vector<float> weights;
    std::vector<u64> drawnWorkloads;
    std::vector<Clock::duration> sleeps;

    Clock::time_point now() const override { return Clock::time_point(time.load()); }
    // Notes how long the sleep would be and returns without moving the clock.
    void sleepUntil(Clock::time_point end) override { sleeps.push_back(end - now()); }
    // Two kinds of waiting: a queue's thread waits for the condition, a stop or the end in fake
    // time, while the game gets 100 ms of real time before its wait counts as lost.
    void wait(std::condition_variable_any& changed, std::unique_lock<std::mutex>& lock, const std::stop_token& stop,
              Clock::duration longest, const std::function<bool()>& condition) const override
    {
        if (std::this_thread::get_id() != game) {
            // A pass of the fake clock does not signal this condition variable, so the thread
            // looks at the time again after each real millisecond.
            for (const auto end = now() + longest; now() < end && !stop.stop_requested();)
                if (changed.wait_for(lock, stop, 1ms, condition)) return;
            return;
        }
        // Drawing takes no time, so if the game waits longer than a busy processor needs for it, it waits for the display.
        if (changed.wait_for(lock, 100ms, condition)) return;
        const auto lost = std::chrono::duration_cast<std::chrono::milliseconds>(longest);
        // Only the game's thread gets here, and it is also the one that resets the value, so a
        // separate load and store lose nothing.
        lostTime = lostTime.load() + lost;
        pass(lost);
    }

    uint32_t begin(QueuedWorkload& queued, const Workload* previous) override
    {
        // The workload before must be the one drawn last, or none if nothing was drawn yet, and
        // the ids must rise.
        EXPECT_EQ(previous ? previous->id : 0, drawnWorkload);
        EXPECT_LT(drawnWorkload, queued.workload.id);
        return displayRate;
    }
    void draw(const QueuedWorkload& queued, float weight) override
    {
        const std::lock_guard lock(queue);
        drawnWorkloads.push_back(drawnWorkload = queued.workload.id);
        weights.push_back(weight);
        pass(drawTime);
        std::this_thread::sleep_for(delay);
    }
    std::shared_ptr<RenderTarget> keep(u32) override
    {
        return std::make_shared<RenderTarget>(0, RenderTarget::Color, rhi::Multisampling{}, false);
    }
    void merge(const OverwrittenPicture&) override {}

    bool acquire() override
    {
        waitWhile(acquireWaits);
        waitFor(acquireTime);
        return true;
    }
    void draw(const Present& present, const ShownFrame& frame) override
    {
        EXPECT_GE(drawnWorkload, present.vi.origin) << "it is drawn before it is shown";
        // A frame without a kept picture shows what was drawn last, so it is wrong if a newer
        // workload has been drawn by then. The origin carries the workload's number, which play
        // puts there.
        overdrawnFrames += !frame.picture && drawnWorkload != present.vi.origin;
        shownWorkload = present.vi.origin;
    }
    void show() override
    {
        const std::lock_guard lock(queue);
        ++shownFrames;
        waitWhile(showWaits);
        waitFor(showTime);
        std::this_thread::sleep_for(delay);
    }
};

class Queues : public testing::Test {
protected:
    FakeGpu gpu;
    // Both queues are optional so that a test can end them and build new ones on the same fake.
    std::optional<PresentQueue> presents{std::in_place, gpu, gpu};
    std::optional<WorkloadQueue> workloads{std::in_place, gpu, *presents, gpu};
    // Also the id of the workload played last.
    u64 count = 0;
    u32 gameRate = 0;

    // As the game does it: each workload's picture is asked for at once.
    void play(u32 image = 0, Cycle cycle = Cycle::Fill)
    {
        DrawCall call;
        call.otherMode.high = u32(cycle) << 20;
        // Rectangles are in quarters of a pixel, so this one covers 320 by 240.
        call.rect = call.scissor.rect = {0, 0, 1280, 960};
        const auto progress = std::make_shared<PresentProgress>();
        QueuedWorkload queued;
        queued.workload.reset(++count);
        queued.workload.addFramebufferPair({.address = image}, 0);
        queued.workload.pair().addProjection(0, Projection::Rectangle);
        queued.workload.pair().addDrawCall(call);
        queued.workload.pair().addArea(call.rect, call.otherMode);
        queued.progress = progress;
        // Taken before this workload's own present is pushed, so it names the one before it.
        queued.lastPresent = presents->lastPresent();
        queued.gameRate = gameRate;
        workloads->push(std::move(queued));
        presents->push({.vi = {.origin = u32(count)}, .progress = progress});
    }
    static void waitUntil(const auto& condition)
    {
        while (!condition()) std::this_thread::sleep_for(200us);
    }
    void waitForFrames(u64 frames)
    {
        // The statistics count since the queue was built, so a test with several rounds has to
        // pass the running total. With 0 this only waits until everything is drawn.
        waitUntil([&] { return presents->getStatistics().shown >= frames && workloads->undrawn().empty(); });
    }
    void finish()
    {
        // Also comes true for a present that was left out, so it ends whether or not the last
        // picture reached the screen.
        waitUntil([this] { return presents->hasDrawn(presents->lastPresent()); });
    }
    void block(std::atomic<bool>& waits)
    {
        // Read before the flag is set, otherwise a thread that blocks quickly would already be in
        // the count and the wait below would not end.
        const u32 blocks = gpu.blocks;
        waits = true;
        play();
        waitUntil([&] { return gpu.blocks > blocks; });
    }
    static void release(std::atomic<bool>& waits)
    {
        waits = false;
        waits.notify_all();
    }
    void TearDown() override
    {
        workloads.reset();
        presents.reset();
    }
};

}

TEST_F(Queues, ShowPicturesInTheirOrderAtAnySpeed)
{
    std::mt19937 random(1);
    for (int i = 0; i < 10000; ++i) {
        // About every sixteenth time the game pauses for up to 99 microseconds, so the queues now
        // catch up and now fall behind.
        if (random() % 16 == 0) std::this_thread::sleep_for(std::chrono::microseconds(random() % 100));
        play();
    }
    waitForFrames(10000);
    EXPECT_EQ(gpu.shownWorkload, 10000);
    EXPECT_EQ(gpu.overdrawnFrames, 0);
}

TEST_F(Queues, ShowEveryPictureAlsoWhenTheGpuIsTooSlow)
{
    // Drawing and showing each hold the GPU for a real millisecond, far longer than the game needs
    // to push.
    gpu.delay = 1ms;
    for (int i = 0; i < 50; ++i) play();
    finish();
    EXPECT_EQ(presents->getStatistics().leftOut, 0);
    EXPECT_EQ(gpu.drawnWorkloads.size(), 50);
}

TEST_F(Queues, LeavePicturesOutForADisplayThatWaits)
{
    for (const Cycle cycle : {Cycle::Fill, Cycle::One})
        for (std::atomic<bool>* const waits : {&gpu.acquireWaits, &gpu.showWaits}) {
            constexpr u32 drawn_once = 2;
            // block plays count + 1 first, so this id falls on the twentieth of the hundred, the
            // only one that draws into the third image.
            const u64 capture = count + 21;
            block(*waits);
            const u32 shownBefore = gpu.shownFrames;
            for (u32 i = 0; i < 100; ++i) play(count + 1 == capture ? drawn_once : i % 2, cycle);
            EXPECT_LE(workloads->undrawn().size(), 7);
            release(*waits);
            waitUntil([this] { return gpu.shownWorkload == count && workloads->undrawn().empty(); });
            // When acquire waits, the held frame is still to be counted and the newest follows it.
            // When show waits, the held one is already in shownBefore.
            EXPECT_LE(gpu.shownFrames - shownBefore, 2);
            EXPECT_THAT(gpu.drawnWorkloads, testing::Contains(capture)) << "later frames may show what only this one draws";
            finish();
        }
}

TEST_F(Queues, CountThePictureOfADroppedWorkload)
{
    const auto dropped = std::make_shared<PresentProgress>();
    // Ended without a picture, as when its workload was never drawn. The present must still be
    // finished with, or finish would wait without end.
    dropped->end();
    presents->push({.vi = {}, .progress = dropped});
    finish();
    EXPECT_EQ(presents->getStatistics().leftOut, 1);
}

TEST_F(Queues, KeepADrawnPictureWhileNoNewerOneIs)
{
    gpu.longWait = 10ms;
    block(gpu.acquireWaits);
    waitUntil([this] { return workloads->undrawn().empty(); });
    const auto drawn = std::make_shared<PresentProgress>(), undrawn = std::make_shared<PresentProgress>();
    drawn->add({});
    drawn->end();
    for (const auto& progress : {drawn, undrawn}) presents->push({.vi = {}, .progress = progress});
    release(gpu.acquireWaits);
    // Three presents are waiting: the one from block, a drawn one and an undrawn one. One shown
    // and one left out account for the first two, so the third holds nothing up.
    waitUntil([this] { return presents->getStatistics().shown == 1; });
    EXPECT_EQ(presents->getStatistics().leftOut, 1);
    // Without this the last present would stay undrawn and finish would not return.
    undrawn->add({});
    undrawn->end();
    finish();
}

TEST_F(Queues, CostTheGameNoFrameHoweverSlowTheDisplayIs)
{
    static constexpr auto frame = 16ms;
    for (const auto displayTime : {17ms, 33ms, 100ms, 1000ms})
        for (auto* const slow : {&gpu.acquireTime, &gpu.showTime}) {
            *slow = displayTime;
            auto longest = 0ms;
            for (int i = 0; i < 200; ++i, gpu.pass(frame)) {
                play();
                // Reading also resets the loss, so this is the worst single frame and not the sum.
                longest = std::max(longest, gpu.lostTime.exchange(0ms));
            }
            *slow = 0ms;
            // A wait that has begun keeps its old end and needs the clock to move, which nobody
            // else does now; so each poll passes a frame. finish alone would hang here.
            waitUntil([this] { return gpu.pass(frame), presents->hasDrawn(presents->lastPresent()); });
            EXPECT_LT(longest, frame) << "a display that takes " << displayTime.count() << " ms";
        }
}

TEST_F(Queues, KeepAllPartsOfAFrame)
{
    block(gpu.showWaits);
    for (u32 frame = 0; frame < 10; ++frame)
        for (const Cycle cycle : {Cycle::Fill, Cycle::One, Cycle::One}) play(frame % 2, cycle);
    release(gpu.showWaits);
    waitUntil([this] { return gpu.drawnWorkload == count && workloads->undrawn().empty(); });
    EXPECT_THAT(gpu.drawnWorkloads, testing::IsSupersetOf({count - 2, count - 1, count}));
    // Of the 31 workloads played, most must have been left out, but none of the last frame's
    // three.
    EXPECT_LE(gpu.drawnWorkloads.size(), 8);
}

TEST_F(Queues, SpreadTheDisplaysFramesOverTheGames)
{
    // At 120 Hz a display frame lasts 8.3 ms, so a drawing of 9 ms ends after the second frame's
    // time, and its weight of 0.5 is missing from the list.
    const struct {
        u32 game, display;
        std::chrono::milliseconds drawTime;
        std::vector<float> weights;
    } cases[] = {{30, 60, 0ms, {0.5f, 1}},
                 {20, 60, 0ms, {1 / 3.0f, 2 / 3.0f, 1}},
                 {30, 120, 0ms, {0.25f, 0.5f, 0.75f, 1}},
                 {30, 120, 9ms, {0.25f, 0.75f, 1}},  // the second would come late
                 {30, 120, 20ms, {0.25f}}};
    u64 frames = 0;
    for (const auto& [game, display, drawTime, weights] : cases) {
        gameRate = game;
        gpu.displayRate = display;
        gpu.drawTime = drawTime;
        play();
        waitForFrames(frames += weights.size());
        EXPECT_THAT(std::exchange(gpu.weights, {}), testing::Pointwise(testing::FloatEq(), weights));
        // Only where drawing takes no time are the sleeps whole display frames; otherwise the
        // clock moves between them.
        if (drawTime == 0ms) { EXPECT_THAT(std::exchange(gpu.sleeps, {}), testing::Each(Clock::duration(1s) / display)); }
    }
}

TEST_F(Queues, DrawNothingInBetweenForADisplayThatWaits)
{
    gameRate = 30;
    gpu.displayRate = 120;
    block(gpu.acquireWaits);
    waitForFrames(0);
    // The first workload may have been spread over several frames before the display was seen to
    // wait.
    gpu.weights.clear();
    for (int i = 0; i < 10; ++i) play();
    waitForFrames(0);
    EXPECT_THAT(gpu.weights, testing::Each(1));
    // The blocked thread heeds only this flag, so the queues could not end without it.
    release(gpu.acquireWaits);
}

TEST_F(Queues, EndAtAnyMoment)
{
    // Counted while one pair of queues runs; the loop leaves one pair running too, so the number
    // must be the same.
    const ThreadCount threads;
    gpu.delay = 100us;
    std::mt19937 random(1);
    for (int i = 0; i < 200; ++i) {
        for (u32 k = random() % 4; k > 0; --k) play();
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 500));
        TearDown();
        presents.emplace(gpu, gpu);
        workloads.emplace(gpu, *presents, gpu);
        // A new queue knows no previous workload, and begin then expects that nothing was drawn.
        gpu.drawnWorkload = count = 0;
    }
    threads.expectNoMore();
}

TEST(FramePlan, KeepsTheDisplaysRateOnAverage)
{
    FramePlan plan;
    const auto countOf = [&](u32 game, u32 display, bool isBehind = false) {
        const u32 count = plan.begin(game, display, isBehind);
        for (u32 i = 0; i < count; ++i) plan.takeFrame();
        return count;
    };
    // The remainder carries over: 25 into 60 is 2.4 frames each, so the sums 2.4, 4.8 and 7.2 give
    // 2, 2 and 3. One plan serves all cases, but no remainder may pass to the next: with 0.2 left
    // from there, 20 into 144 would give its 8 at the fourth and not the fifth.
    const struct {
        u32 game, display;
        std::vector<u32> counts;
    } cases[] = {{30, 60, {2, 2, 2}}, {25, 60, {2, 2, 3}}, {20, 144, {7, 7, 7, 7, 8}},
                 {60, 60, {1, 1}},    {0, 60, {1, 1}},     {30, 0, {1, 1}}};
    for (const auto& [game, display, counts] : cases)
        for (const u32 count : counts) EXPECT_EQ(countOf(game, display), count) << game << " as " << display;
    // Would be 3 if the display kept up.
    EXPECT_EQ(countOf(20, 60, true), 2) << "a display that fell behind";
}
