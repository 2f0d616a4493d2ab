#include "renderer/present/workload_queue.h"
#include "tests/renderer/present/thread_count.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

using namespace Vantor;
using namespace std::chrono_literals;

namespace {

// Draws and shows nothing, but looks at what it is asked for.
class FakeGpu : public FrameDrawer, public Screen {
public:
    std::atomic<u64> drawnWorkload = 0;
    std::atomic<u32> shownFrames = 0;
    u32 displayRate = 0;
    std::chrono::microseconds drawTime{0}, showTime{0};
    std::vector<float> weights;

    uint32_t begin(const QueuedWorkload&) override { return displayRate; }
    std::shared_ptr<RenderTarget> draw(const QueuedWorkload& queued, float weight, bool isFirst) override
    {
        EXPECT_EQ(drawnWorkload + isFirst, queued.workload.id);
        drawnWorkload = queued.workload.id;
        weights.push_back(weight);
        std::this_thread::sleep_for(drawTime);
        return isFirst ? nullptr : std::make_shared<RenderTarget>(0, RenderTarget::Color, rhi::Multisampling{}, false);
    }
    bool draw(const Present& present, RenderTarget*) override
    {
        EXPECT_EQ(drawnWorkload, present.vi.origin) << "it is drawn, and nothing was drawn over it";
        return true;
    }
    void show() override
    {
        ++shownFrames;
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
    void play()
    {
        const auto progress = std::make_shared<PresentProgress>();
        QueuedWorkload& queued = workloads->beginWrite();
        queued.workload.id = ++count;
        queued.progress = progress;
        queued.lastPresent = presents->lastPresent();
        queued.gameRate = gameRate;
        workloads->publish();
        Present& present = presents->beginWrite();
        present.vi.origin = u32(count);
        present.progress = progress;
        presents->publish(present);
    }
    void finish() { EXPECT_TRUE(presents->waitUntilDrawn(presents->lastPresent(), {})); }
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
    EXPECT_EQ(gpu.drawnWorkload, 10000);
}

TEST_F(Queues, ShowPicturesAlsoWhenTheGpuIsTooSlow)
{
    gpu.drawTime = 2ms;
    for (int i = 0; i < 50; ++i) play();
    finish();
    EXPECT_GT(gpu.shownFrames, 40);
}

TEST_F(Queues, LeavePicturesOutForASlowDisplay)
{
    gpu.showTime = 20ms;
    for (int i = 0; i < 20; ++i) play();
    finish();
    EXPECT_LT(gpu.shownFrames, 15);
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
