#include "tests/renderer/record/recorder.h"

namespace Vantor {

using namespace list;

namespace {

class Extended : public Recorder {
protected:
    Workload& draw(const List& commands) { return record(scene() + List{no_texture, enableExtendedGBI} + commands); }
};

template <std::size_t count> List one(const std::array<DisplayListCommand, count>& commands)
{
    return {commands.begin(), commands.end()};
}

}

TEST_F(Extended, AreOffUntilAListAsks)
{
    const DisplayListCommand ask{0xE0000000 | extended_escape, free},
        strength = encode(ExtendedGbiCommand::SetDitherNoiseStrength, 512);
    EXPECT_EQ(record({ask, strength}).ditherNoiseStrength, 1);
    EXPECT_EQ(at(free)->w0, 1) << "a list can see that somebody knows them";
    EXPECT_EQ(record({enableExtendedGBI, strength}).ditherNoiseStrength, 0.5f);
    EXPECT_EQ(record({enableExtendedGBI, disableExtendedGBI, strength}).ditherNoiseStrength, 1);
}

TEST_F(Extended, AnchorRectanglesToTheEdges)
{
    constexpr Corners rect{0, 0, 400, 200};
    constexpr Origins right{1024, 1024}, none;
    const auto placed = [&](const List& commands) {
        return onlyCall(record(List{colorImage(picture), enableExtendedGBI} + commands)).rect;
    };
    const FixedRect there{1280, 0, 1680, 200};
    EXPECT_EQ(placed(one(encodeFillRect(rect, right))), there);
    EXPECT_EQ(placed(one(encodeTexRect(rect, 0, 0, 0, 1024, 1024, false, right))), there);
    EXPECT_EQ(placed(one(encodeSetRectAlign(right, {4, 8, 4, 8})) + List{fillRect(0, 0, 100, 50)}),
              (FixedRect{1284, 8, 1684, 208}));
    EXPECT_EQ(placed(one(encodeFillRect(rect, none))), (FixedRect{0, 0, 400, 200}));

    const DrawCall& call = onlyCall(draw(one(encodeSetScissorAlign({0, 1024}, {}, {0, 0, 2000, 960})) +
                                         List{{0xED000000, 1280 << 12 | 960}, triangle(0, 1, 2)}));
    EXPECT_EQ(call.scissor.rect, (FixedRect{0, 0, 2000, 960}));
    EXPECT_EQ(call.scissor.rightOrigin, 1024);
}

TEST_F(Extended, MoveViewportsAndVertices)
{
    const f32 middle = draw({triangle(0, 1, 2)}).screenPositions[0][0];
    const List moved = one(encodeLoadViewport(0x8100, 512)) + List{vertices(0x8200, 3), triangle(0, 1, 2)};
    const Workload& atHalf = draw(moved);
    EXPECT_EQ(atHalf.screenPositions.back()[0], atHalf.screenPositions[2][0] + 160);
    EXPECT_EQ(atHalf.viewportLeftOrigins.back(), 512);
    EXPECT_EQ(atHalf.screenPositions[0][0], middle);

    // A vertex that moved by (3, 4, 5), and one whose position is finer than the console's.
    write(free, {13, 14, 15, 0, 0, 0, -1, -1, 10, 10, 10, 0});
    EXPECT_EQ(draw(one(encodeLoadVertices(free, 1, 0))).velocities.back(), (Float3{3, 4, 5}));
    const Float3 fine{1.25f, 2.5f, -7.125f};
    std::copy(fine.begin(), fine.end(), reinterpret_cast<f32*>(&memory[(free + 64 + 12) / 4]));
    const Workload& finer = draw(one(encodeVertexPositionSource(true, 0, free + 64, 0x8200)) + List{vertices(0x8210, 1)});
    EXPECT_EQ(finer.positions.back(), fine);
}

TEST_F(Extended, NameMatricesForFramesInBetween)
{
    MatrixGroupBits bits;
    bits.rotation = 1;
    bits.aspect = 2;
    bits.edit = 1;
    MatrixGroupBits changed = bits;
    changed.rotation = 0;
    constexpr u32 id = 0x12345678, place = 0x8040;
    const Workload& workload = draw(one(encodePushMatrixGroup(id, true, false, bits)) +
                                    List{matrix(place, load), vertices(0x8200, 1), encodePopMatrixGroups(1, false),
                                         matrix(place, load), vertices(0x8200, 1)} +
                                    one(encodeEditMatrixGroups(place, false, changed)));
    TransformGroup expected;
    expected.matrixId = id;
    expected.rotation = 0;
    expected.aspect = 2;
    expected.edit = 1;
    const auto group = [&](std::size_t world) { return workload.transformGroups.at(workload.worldGroupIndices.at(world)); };
    EXPECT_EQ(group(1), TransformGroup()) << "of the scene's own matrix";
    EXPECT_EQ(group(2), expected);
    EXPECT_EQ(group(3), TransformGroup());
}

TEST_F(Extended, KeepStatesInStacks)
{
    const auto color = [](u32 value) { return DisplayListCommand{0xFB000000, value}; };
    const List colors{color(0xFF000000),
                      encode(ExtendedGbiCommand::PushEnvColor),
                      color(0x00FF0000),
                      triangle(0, 1, 2),
                      encode(ExtendedGbiCommand::PopEnvColor),
                      triangle(0, 1, 2),
                      encode(ExtendedGbiCommand::PopEnvColor),
                      triangle(0, 1, 2)};
    const Workload& workload = draw(colors);
    ASSERT_EQ(workload.rdpParams.size(), 2) << "the last pop has nothing to do";
    EXPECT_EQ(workload.rdpParams[0].envColor[1], 1);
    EXPECT_EQ(workload.rdpParams[1].envColor[0], 1);
}

TEST_F(Extended, TestVerticesAgainstWhatWasDrawn)
{
    const Workload& workload = draw({encode(ExtendedGbiCommand::BeginVertexDepthTest, 3), triangle(0, 1, 2), triangle(1, 2, 3),
                                     encode(ExtendedGbiCommand::EndVertexDepthTest), triangle(0, 1, 2)});
    EXPECT_EQ(workload.testZIndexCount, 6);
    const auto& calls = workload.framebufferPairs[0].projections[0].drawCalls;
    ASSERT_EQ(calls.size(), 4);
    EXPECT_EQ(calls[0].vertexTestMode, VertexTest::Begin);
    EXPECT_EQ(calls[0].vertexTestIndex, 3);
    EXPECT_EQ(calls[2].vertexTestMode, VertexTest::End);
}

TEST_F(Extended, AskForTheWholeWorkload)
{
    const Workload& workload = draw({encode(ExtendedGbiCommand::SetRefreshRate, 20), encodeTexcoordWrap(-4, 16),
                                     encode(ExtendedGbiCommand::SetRenderToRam, 1), encode(ExtendedGbiCommand::SetUpscale, 1),
                                     encode(ExtendedGbiCommand::SetBilinear, 2), fillRect(0, 0, 9, 9)});
    EXPECT_EQ(info.refreshRate, 20);
    EXPECT_TRUE(info.inPlace);
    EXPECT_EQ(workload.texcoordWrap, (Float2{-1, 4}));
    EXPECT_EQ(workload.renderParams[0].flags & (renderRect | renderUpscale | renderLinearFiltering),
              renderRect | renderUpscale | renderLinearFiltering);
    draw({});
    EXPECT_EQ(info.refreshRate, -1);
    EXPECT_FALSE(info.inPlace);
}

}
