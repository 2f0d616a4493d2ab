// How long it takes to match a frame of four views in which everything has moved, as large as this game's and ten times that.
// On one thread, on several, and beside comparing each matrix with each.

#include "bench/report.h"
#include "bench/time.h"
#include "tests/renderer/match/made_up.h"

using namespace Vantor;

// All are drawn alike, each by a call of its own, and in another order in each frame.
static std::array<Workload, 2> makeFrames(u32 count, bool isMarked)
{
    std::mt19937 random(1);
    std::vector<View> views = splitScreen(count / 4, random);
    for (View& view : views)
        for (u32 i = 0; isMarked && i < view.objects.size(); ++i)
            view.objects[i].group = {.matrixId = i + 1, .ordering = TransformGroup::InOrder};
    Workload first = makeUp(views);
    for (View& view : views) {
        moveALittle(view.objects, random);
        std::ranges::shuffle(view.objects, random);
    }
    return {std::move(first), makeUp(views)};
}

static double measure(u32 count, bool isMarked, u32 fewestToShare)
{
    std::array frames = makeFrames(count, isMarked);
    FrameMatcher matcher(fewestToShare);
    std::size_t turn = 0;
    return fastest(300, [&] {
        turn ^= 1;
        matcher.match(frames[turn], frames[turn ^ 1]);
    });
}

static double compareEachWithEach(u32 count)
{
    const std::array frames = makeFrames(count, false);
    volatile f32 sum = 0;
    return fastest(5, [&] {
        for (const Matrix& a : frames[0].worldTransforms)
            for (const Matrix& b : frames[1].worldTransforms) sum = Matrix4::sumAbsDifference(a, b);
    });
}

int main()
{
    constexpr u32 count = 500, always = 0, never = ~0u;
    report("comparing each of so many with each", compareEachWithEach(count), "ms");
    for (const bool isMarked : {true, false}) {
        const std::string marks = isMarked ? " with marks" : " without marks";
        const double time = measure(count, isMarked, never), longTime = measure(10 * count, isMarked, never);
        report("matching " + std::to_string(count) + " matrices" + marks, time, "ms", at_most(1));
        report("the same on several threads", measure(count, isMarked, always), "ms", beside("on one", time));
        report("ten times as many take", longTime / time, "times", at_most(20));
        report("these on several threads", measure(10 * count, isMarked, always), "ms", at_most(1, "on one", longTime));
    }
}
