// How long it takes to match a frame in which everything has moved, beside a frame of half as many, and beside comparing each
// matrix with each.

#include "bench/report.h"
#include "bench/time.h"
#include "tests/renderer/match/made_up.h"

using namespace Vantor;

// All are drawn alike, each by a call of its own, and in another order in each frame.
static std::array<Workload, 2> makeFrames(u32 count, bool isMarked)
{
    std::mt19937 random(1);
    View view{.objects = scatter(count, random)};
    for (u32 i = 0; isMarked && i < count; ++i)
        view.objects[i].group = {.matrixId = i + 1, .ordering = TransformGroup::InOrder};
    Workload first = makeUp({view});
    moveALittle(view.objects, random);
    std::ranges::shuffle(view.objects, random);
    return {std::move(first), makeUp({view})};
}

static double measure(u32 count, bool isMarked)
{
    std::array frames = makeFrames(count, isMarked);
    FrameMatcher matcher;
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
    constexpr u32 count = 1000;
    report("comparing each of so many with each", compareEachWithEach(count), "ms");
    for (const bool isMarked : {true, false}) {
        const double time = measure(count, isMarked), twice = measure(2 * count, isMarked);
        const std::string marks = isMarked ? " with marks" : " without marks";
        report("matching " + std::to_string(count) + " matrices" + marks, time, "ms", at_most(2));
        report("twice as many take", twice / time, "times", at_most(2.5));
    }
}
