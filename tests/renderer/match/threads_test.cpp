#include "tests/renderer/match/made_up.h"
#include "tests/thread_count.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <latch>

namespace Vantor {

class MatchThreads : public testing::Test {
protected:
    const ThreadCount threads;

    void TearDown() override { threads.expectNoMore(); }
};

TEST_F(MatchThreads, DoEachTaskOnce)
{
    for (int i = 0; i < 20; ++i) {
        MatchWorkerPool pool;
        for (const u32 count : {100u, 0u, 1u, 3u}) {
            std::vector<int> done(count);
            pool.run(count, [&](u32 index) { ++done[index]; });
            ASSERT_THAT(done, testing::Each(1));
        }
    }
}

TEST_F(MatchThreads, GiveWhatTheyThrowToTheirCaller)
{
    MatchWorkerPool pool;
    const std::thread::id here = std::this_thread::get_id();
    std::latch all(4);
    const auto throwElsewhere = [&](u32) {
        all.arrive_and_wait();  // so each thread has one
        if (std::this_thread::get_id() != here) throw std::bad_alloc();
    };
    EXPECT_THROW(pool.run(4, throwElsewhere), std::bad_alloc);
    EXPECT_NO_THROW(pool.run(4, [](u32) {}));
}

TEST_F(MatchThreads, BeginOnlyForWhatTheyCanTakeOver)
{
    constexpr u32 many = FrameMatcher::fewest_to_share, race_of_four = 600;
    const struct {
        const char* what;
        std::array<u32, 4> counts;
        bool isShared;
    } cases[] = {{"this game's scenes", {race_of_four / 4, race_of_four / 4, race_of_four / 4, race_of_four / 4}, false},
                 {"one large scene", {2 * many, 1, 1, 1}, false},
                 {"two large scenes", {many, many, 1, 1}, true}};
    for (const auto& [what, counts, isShared] : cases) {
        std::mt19937 random(1);
        std::vector<View> views = splitScreen(1, random);
        for (std::size_t i = 0; i < views.size(); ++i) views[i].objects = scatter(counts[i], random);
        FrameMatcher matcher;
        Workload workload = makeUp(views);
        matcher.match(workload, makeUp(views));
        EXPECT_EQ(threads.more() > 0, isShared) << what;
    }
}

static bool haveSameBytes(const MovingRecords& a, const MovingRecords& b)
{
    const auto same = [](const auto& one, const auto& other) {
        return std::ranges::equal(std::as_bytes(std::span(one)), std::as_bytes(std::span(other)));
    };
    return same(a.viewProjTransforms, b.viewProjTransforms) && same(a.worldTransforms, b.worldTransforms) &&
           same(a.prevWorldTransforms, b.prevWorldTransforms) && same(a.rdpTiles, b.rdpTiles) && same(a.lookAts, b.lookAts);
}

static void moveAll(View& view, std::mt19937& random)
{
    std::uniform_real_distribution<f32> some(-1, 1);
    moveALittle(view.objects, random);
    std::ranges::shuffle(view.objects, random);
    view.camera = Matrix4::translation(some(random), 0, 0) * view.camera;
    for (Object& object : view.objects) {
        object.vertices[0][0] = some(random);
        object.lookAt = {some(random), some(random), 1};
        object.tile.emplace().masks = 32;
        object.tile->uls = object.tile->lrs = 8 * some(random);
    }
}

// The second view is lit like an object of the first one, each time like another. In the end it also shows one of them.
TEST_F(MatchThreads, FindTheSameAsOne)
{
    FrameMatcher alone(std::numeric_limits<u32>::max()), together;
    std::mt19937 random(1);
    std::vector<View> views = splitScreen(FrameMatcher::fewest_to_share / 2, random);
    std::array before{makeUp({}), makeUp({})};
    for (std::size_t frame = 0; frame < 8; ++frame) {
        for (View& view : views) moveAll(view, random);
        Workload workload = makeUp(views);
        auto& projections = workload.pair().projections;
        const auto lit = workload.lookAtIndices.begin() + std::ptrdiff_t(workload.positions.size() / views.size());
        std::fill_n(lit, workload.positions.size() / views.size(), workload.lookAtIndices[3 * (frame % 2)]);
        if (frame > 4) projections[1].drawCalls.push_back(projections[0].drawCalls[frame % 2]);

        std::array now{workload, workload};
        ASSERT_EQ(alone.match(now[0], before[0]), together.match(now[1], before[1]));
        EXPECT_TRUE(haveSameBytes(alone.interpolate(now[0], 0.3f, 0.1f), together.interpolate(now[1], 0.3f, 0.1f))) << frame;
        EXPECT_EQ(now[0].velocities, now[1].velocities) << frame;
        before = std::move(now);
    }
    EXPECT_GT(threads.more(), 0);
}

}
