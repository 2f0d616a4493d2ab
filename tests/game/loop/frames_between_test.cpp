#include "game/core/race_rules.h"
#include "renderer/match/frame_matcher.h"
#include "renderer/match/vertex_motion.h"
#include "renderer/record/state.h"
#include "tests/game/played.h"

#include <gmock/gmock.h>

#include <set>

namespace Vantor {

// A race at 30 frames a second, and what the renderer records of it.
class RecordedRace : public Played, WorkloadSink {
    void finish(Workload& workload, const SyncInfo&) override { frames.push_back(workload); }

protected:
    std::vector<Workload> frames;

    // From when the first player is fast.
    void record(s32 players)
    {
        State state({guest::memory, 16 << 20}, *this);
        std::atomic<bool> records = false;
        host.draw = [&](const miravon::OSTask& task) {
            if (!records) return;
            const auto physical = [](Ptr<void> place) { return place.address - memory_start; };
            state.resetTask();
            state.setupUcode(physical(task.microcode), physical(task.microcode_data));
            state.runDisplayListHLE(physical(task.data));
        };
        play([&] {
            ASSERT_TRUE(reach(game::state_start_screen, 10) && begin_race(players) && reach(game::state_race_runs, 10));
            host.inputs[0] = miravon::HostInput{.buttons = pad_a, .stick_x = 0.3f};
            pass(2);
            records = true;
            pass(0.2f);
            records = false;
        });
    }
};

// Of a point in the model that a vertex belongs to. From -1 to 1 across the view; nothing for what is out of sight.
static std::optional<Float2> placeOnScreen(const Workload& workload, const MovingRecords& frame, u32 vertex,
                                           const Float3& point)
{
    const Float4 inWorld = transform(point, frame.worldTransforms[workload.worldIndices[vertex]]);
    const auto [x, y, z, w] = transform(xyz(inWorld), frame.viewProjTransforms[workload.viewProjIndices[vertex]]);
    return std::abs(x) < w && std::abs(y) < w ? std::optional(Float2{x / w, y / w}) : std::nullopt;
}

struct Steps {
    u32 ofScenery = 0, ofCars = 0;  // vertices that were judged; of the scenery, those that move by more than a pixel
    std::set<u32> uneven;           // the ids of models
};

// The marks tell where each vertex of a model was in the frame before, also when the matcher has not seen them.
static Steps judge(const Workload& workload, const Workload& previous, FrameMatcher& matcher)
{
    constexpr f32 pixel = 2.0f / 320;
    std::map<u32, u32> before;
    for (u32 i = 1; i < previous.worldTransforms.size(); ++i) before[previous.groupOfWorld(i).matrixId] = i;
    std::vector<MovingRecords> shown;
    for (const f32 weight : {0.25f, 0.5f, 0.75f, 1.0f}) shown.push_back(matcher.interpolate(workload, weight));

    Steps steps;
    for (u32 vertex = 0; vertex < workload.positions.size(); ++vertex) {
        const u32 world = workload.worldIndices[vertex], id = workload.groupOfWorld(world).matrixId;
        if (workload.groupOfWorld(world).vertices || !before.contains(id)) continue;
        const u32 same = previous.worldFirstVertices[before[id]] + vertex - workload.worldFirstVertices[world];
        if (VertexRange(workload, world).count != VertexRange(previous, before[id]).count)
            continue;  // it has another model now
        // Of what moves by itself only the middle counts, since the rim of a wheel goes round.
        const bool stands = workload.worldTransforms[world] == previous.worldTransforms[before[id]];
        const Float3 point = stands ? workload.positions[vertex] : Float3{};
        auto place = placeOnScreen(previous, previous, same, point);
        const auto end = placeOnScreen(workload, workload, vertex, point);
        if (!place || !end) continue;

        const Float2 quarter = (*end - *place) * 0.25f;
        steps.ofScenery += stands && 4 * length(quarter) > pixel;
        steps.ofCars += !stands;
        for (const MovingRecords& frame : shown) {
            const Float2 next = placeOnScreen(workload, frame, vertex, point).value_or(*end);
            // What comes nearer gets faster.
            if (length(next - *place - quarter) > length(quarter) / 4 + pixel / 8) steps.uneven.insert(id);
            place = next;
        }
    }
    return steps;
}

TEST_F(RecordedRace, MovesInFourEvenStepsWhenShownAt120)
{
    record(2);
    ASSERT_GE(frames.size(), 5);
    for (const bool hasMarks : {true, false}) {
        SCOPED_TRACE(hasMarks ? "with marks" : "without marks");
        std::vector<Workload> sent = frames;
        for (Workload& workload : sent)
            if (!hasMarks) std::ranges::fill(workload.transformGroups, TransformGroup{});
        FrameMatcher matcher;
        matcher.match(sent[1], sent[0]);
        for (std::size_t i = 2; i < sent.size(); ++i) {
            ASSERT_TRUE(matcher.match(sent[i], sent[i - 1]));
            const Steps steps = judge(frames[i], frames[i - 1], matcher);
            EXPECT_THAT(steps.uneven, testing::IsEmpty());
            EXPECT_GT(steps.ofScenery, 100);
            EXPECT_GT(steps.ofCars, 100);
        }
    }
}

}
