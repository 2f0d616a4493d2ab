#include "renderer/present/workload_queue.h"
#include "tests/renderer/present/thread_count.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

using namespace Vantor;
using namespace std::chrono_literals;

namespace {

// Draws and shows nothing, but looks at what it is asked for. Like most drivers it has one queue, which `show` keeps to itself.
class FakeGpu : public FrameDrawer, public Screen {
    std::mutex queue;

public:
    std::atomic<u64> drawnWorkload = 0, shownWorkload = 0;
    std::atomic<u32> shownFrames = 0, overdrawnFrames = 0;
    std::atomic<bool> acquireWaits = false, showWaits = false;
    u32 displayRate = 0;
    std::chrono::microseconds drawTime{0}, showTime{0};
    std::vector<float> weights;
    std::vector<u64> drawnWorkloads;

    uint32_t begin(const QueuedWorkload&) override { return displayRate; }
    std::shared_ptr<RenderTarget> draw(const QueuedWorkload& queued, float weight, bool isFirst) override
    {
        const std::lock_guard lock(queue);
        EXPECT_LE(drawnWorkload + isFirst, queued.workload.id);
        drawnWorkloads.push_back(drawnWorkload = queued.workload.id);
        weights.push_back(weight);
        std::this_thread::sleep_for(drawTime);
        return isFirst ? nullptr : std::make_shared<RenderTarget>(0, RenderTarget::Color, rhi::Multisampling{}, false);
    }
    void merge(const OverwrittenPicture&) override {}

    bool acquire() override
    {
        acquireWaits.wait(true);
        return true;
    }
    void draw(const Present& present, RenderTarget*) override
    {
        EXPECT_GE(drawnWorkload, present.vi.origin) << "it is drawn before it is shown";
        overdrawnFrames += drawnWorkload != present.vi.origin;
        shownWorkload = present.vi.origin;
    }
    void show() override
    {
        const std::lock_guard lock(queue);
        ++shownFrames;
        showWaits.wait(true);
        std::this_thread::sleep_for(showTime);
    }
};

class Queues : public testing::Test {
protected:
    FakeGpu gpu;
    std::optional<PresentQueue> presents{gpu};
    std::optional<WorkloadQueue> workloads{std::in_place, gpu, *presents};
    u64 count = 0;
    u32 gameRate = 0;

    // As the game does it: each workload's picture is asked for at once.
    void play(u32 image = 0)
    {
        const auto progress = std::make_shared<PresentProgress>();
        QueuedWorkload queued;
        queued.workload.reset(++count);
        queued.workload.addFramebufferPair({.address = image}, 0);
        queued.progress = progress;
        queued.lastPresent = presents->lastPresent();
        queued.gameRate = gameRate;
        workloads->push(std::move(queued));
        presents->push({.vi = {.origin = u32(count)}, .progress = progress});
    }
    void finish()
    {
        while (!presents->hasDrawn(presents->lastPresent())) std::this_thread::sleep_for(1ms);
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
        if (random() % 16 == 0) std::this_thread::sleep_for(std::chrono::microseconds(random() % 100));
        play();
    }
    finish();
    EXPECT_EQ(gpu.shownWorkload, 10000);
    EXPECT_LT(gpu.overdrawnFrames, 100) << "only a thread that was kept from running looks like a display that waits";
}

TEST_F(Queues, ShowPicturesAlsoWhenTheGpuIsTooSlow)
{
    gpu.drawTime = 2ms;
    for (int i = 0; i < 50; ++i) play();
    finish();
    EXPECT_GT(gpu.shownFrames, 25) << "a thread that is kept from running may miss a few";
}

TEST_F(Queues, LeavePicturesOutForADisplayThatWaits)
{
    for (std::atomic<bool>* const waits : {&gpu.acquireWaits, &gpu.showWaits}) {
        const u32 shownBefore = gpu.shownFrames;
        constexpr u32 drawn_once = 2;
        const u64 capture = count + 21;
        *waits = true;
        for (u32 i = 0; i < 100; ++i) play(count + 1 == capture ? drawn_once : i % 2);
        *waits = false;
        waits->notify_all();
        finish();
        EXPECT_EQ(gpu.shownWorkload, count);
        EXPECT_LE(gpu.shownFrames - shownBefore, 3);
        EXPECT_THAT(gpu.drawnWorkloads, testing::Contains(capture)) << "later frames may show what only this one draws";
    }
}

TEST_F(Queues, SpreadTheDisplaysFramesOverTheGames)
{
    gpu.displayRate = 12;
    gameRate = 4;
    const auto start = Clock::now();
    play();
    while (gpu.shownFrames < 3 && Clock::now() - start < 10s) std::this_thread::sleep_for(1ms);
    EXPECT_GE(Clock::now() - start, 2 * 1000ms / 12);
    EXPECT_THAT(gpu.weights, testing::Pointwise(testing::FloatEq(), {1 / 3.0f, 2 / 3.0f, 1.0f}));
}

TEST_F(Queues, EndAtAnyMoment)
{
    const ThreadCount threads;
    gpu.drawTime = gpu.showTime = 100us;
    std::mt19937 random(1);
    for (int i = 0; i < 200; ++i) {
        for (u32 k = random() % 4; k > 0; --k) play();
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 500));
        TearDown();
        presents.emplace(gpu);
        workloads.emplace(gpu, *presents);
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
    const struct {
        u32 game, display;
        std::vector<u32> counts;
    } cases[] = {{30, 60, {2, 2, 2}}, {25, 60, {2, 2, 3}}, {20, 144, {7, 7, 7, 7, 8}},
                 {60, 60, {1, 1}},    {0, 60, {1, 1}},     {30, 0, {1, 1}}};
    for (const auto& [game, display, counts] : cases)
        for (const u32 count : counts) EXPECT_EQ(countOf(game, display), count) << game << " as " << display;
    EXPECT_EQ(countOf(20, 60, true), 2) << "a display that fell behind";
}
