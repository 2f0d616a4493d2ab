#include "renderer/record/order/see_through.h"

#include <gtest/gtest.h>

namespace Vantor {

namespace {

class SeeThrough : public testing::Test {
    Workload workload;
    Projection* projection = nullptr;

protected:
    void SetUp() override
    {
        workload.reset(0);
        workload.addFramebufferPair({}, 0);
        workload.pair().addProjection(0, Projection::Perspective);
        projection = &workload.pair().projections[0];
    }

    // A draw call of triangles that stand apart, each at its depth.
    DrawCall& add(char name, u8 listDepth, bool seeThrough, std::initializer_list<f32> depths)
    {
        DrawCall call;
        call.callIndex = u32(name);
        call.minListDepth = listDepth;
        call.otherMode.low = seeThrough ? 0x4810 : 0x4830;
        call.firstFaceIndex = u32(workload.faceIndices.size());
        for (const f32 depth : depths) {
            for (int i = 0; i < 3; ++i) {
                workload.faceIndices.push_back(u32(workload.transformedPositions.size()));
                workload.transformedPositions.push_back({0, 0, 0, depth});
            }
            ++call.triangleCount;
        }
        projection->addDrawCall(call);
        return projection->drawCalls.back();
    }

    // The calls in their new order, each with the depths of its triangles.
    std::string sorted()
    {
        sortSeeThrough(workload, 2);
        std::string text;
        for (const DrawCall& call : projection->drawCalls) {
            text += char(call.callIndex);
            for (u32 i = 0; i < call.triangleCount; ++i)
                text +=
                    std::to_string(int(workload.transformedPositions[workload.faceIndices[call.firstFaceIndex + 3 * i]][3]));
        }
        return text;
    }
};

}

TEST_F(SeeThrough, ComesBehindSolidThingsOfNestedLists)
{
    add('a', 1, true, {1});  // not nested deep enough
    add('b', 2, true, {2});
    add('c', 2, false, {3});
    add('d', 0, false, {4});
    EXPECT_EQ(sorted(), "a1c3b2d4");
}

TEST_F(SeeThrough, ComesFarthestFirst)
{
    add('a', 2, true, {1, 9, 3});
    add('b', 2, false, {5});
    add('c', 2, true, {4});
    EXPECT_EQ(sorted(), "b5a9c4a31");
}

TEST_F(SeeThrough, StaysBetweenVertexTests)
{
    add('a', 2, false, {1}).vertexTestMode = VertexTest::Begin;
    add('b', 2, true, {2});
    add('c', 2, false, {3}).vertexTestMode = VertexTest::End;
    add('d', 2, true, {4});
    add('e', 2, false, {5});
    EXPECT_EQ(sorted(), "a1b2c3e5d4");
}

}
