/*
 * Checks the renderer's extended commands by what they leave in a recorded workload. A test
 * encodes them, mostly with the helpers of extended_lists.h, and joins them with ordinary commands
 * into one list. The list has to switch the extensions on before it uses them, which draw does
 * after it has set up a scene. Because the scene comes first, low indices often hold the untouched
 * values and back() the changed ones.
 */
#include "tests/renderer/record/extended_lists.h"
#include "tests/renderer/record/recorder.h"

namespace Vantor {

using namespace list;

namespace {

// Puts a scene and the switch for extended commands before what a test wants recorded. Tests whose
// lists must not begin like this call record themselves.
class Extended : public Recorder {
protected:
    Workload& draw(const List& commands) { return record(scene() + List{no_texture, enableExtendedGBI} + commands); }
};

// The encoders return arrays of fixed size, which have to become a List before + can join them
// with other commands.
template <std::size_t count> List one(const std::array<DisplayListCommand, count>& commands)
{
    return {commands.begin(), commands.end()};
}

}

TEST_F(Extended, AreOffUntilAListAsks)
{
    // The escape's second word holds an address below four bits that choose what is done. With
    // these bits zero it writes 1 to the address but switches nothing on, so the strength after it
    // is still ignored.
    const DisplayListCommand ask{0xE0000000 | extended_escape, free},
        strength = encode(ExtendedGbiCommand::SetDitherNoiseStrength, 512);
    EXPECT_EQ(record({ask, strength}).ditherNoiseStrength, 1);
    EXPECT_EQ(at(free)->w0, 1) << "a list can see that somebody knows them";
    // Obeyed, the command gives 512 / 1024 = 0.5; ignored, it leaves the strength at 1.
    EXPECT_EQ(record({enableExtendedGBI, strength}).ditherNoiseStrength, 0.5f);
    EXPECT_EQ(record({enableExtendedGBI, disableExtendedGBI, strength}).ditherNoiseStrength, 1);

    // Kind 3 calls a list and kind 4 jumps to one. The strength is set at free + 64 alone, so 0.5
    // is reached only if both the call to free and the jump from there are followed.
    const DisplayListCommand callIfKnown{ask.w0, 3u << 28 | free}, jumpIfKnown{ask.w0, 4u << 28 | (free + 64)};
    write(free, {jumpIfKnown, end});
    write(free + 64, {strength, end});
    EXPECT_EQ(record({enableExtendedGBI, callIfKnown}).ditherNoiseStrength, 0.5f);
}

TEST_F(Extended, AnchorRectanglesToTheEdges)
{
    constexpr Corners rect{0, 0, 400, 200};
    // An origin of 1024 is the right edge of a picture 320 pixels wide, so x moves by 320 * 4 =
    // 1280 quarter pixels.
    constexpr Origins right{1024, 1024}, none;
    const auto placed = [&](const List& commands) {
        return onlyCall(record(List{colorImage(picture), enableExtendedGBI} + commands)).rect;
    };
    const FixedRect there{1280, 0, 1680, 200};
    EXPECT_EQ(placed(one(encodeFillRect(rect, right))), there);
    EXPECT_EQ(placed(one(encodeTexRect(rect, 0, 0, 0, 1024, 1024, false, right))), there);
    // The alignment also holds for ordinary rectangles after it. Here 100 by 50 pixels are 400 by
    // 200 quarters, to which 1280 + 4 is added in x and 8 in y.
    EXPECT_EQ(placed(one(encodeSetRectAlign(right, {4, 8, 4, 8})) + List{fillRect(0, 0, 100, 50)}),
              (FixedRect{1284, 8, 1684, 208}));
    EXPECT_EQ(placed(one(encodeFillRect(rect, none))), (FixedRect{0, 0, 400, 200}));

    // The scissor command asks for 1280 as its right side, while the draw call is expected to end
    // at 2000, the bound given with the alignment.
    const DrawCall& call = onlyCall(draw(one(encodeSetScissorAlign({0, 1024}, {}, {0, 0, 2000, 960})) +
                                         List{{0xED000000, 1280 << 12 | 960}, triangle(0, 1, 2)}));
    EXPECT_EQ(call.scissor.rect, (FixedRect{0, 0, 2000, 960}));
    EXPECT_EQ(call.scissor.rightOrigin, 1024);
}

TEST_F(Extended, MoveViewportsAndVertices)
{
    const f32 middle = draw({triangle(0, 1, 2)}).screenPositions[0][0];
    // A viewport acts on vertices as they are loaded, so they are loaded again after it. An origin
    // of 512 is half of 1024 and moves them by 320 / 2 = 160 pixels, while those of the scene stay
    // where they were.
    const List moved = one(encodeLoadViewport(0x8100, 512)) + List{vertices(0x8200, 3), triangle(0, 1, 2)};
    const Workload& atHalf = draw(moved);
    EXPECT_EQ(atHalf.screenPositions.back()[0], atHalf.screenPositions[2][0] + 160);
    EXPECT_EQ(atHalf.viewportLeftOrigins.back(), 512);
    EXPECT_EQ(atHalf.screenPositions[0][0], middle);

    // A vertex that moved by (3, 4, 5), and one whose position is finer than the console's.
    write(free, {13, 14, 15, 0, 0, 0, -1, -1, 10, 10, 10, 0});
    // The three tens behind the vertex are its earlier position: (13, 14, 15) - (10, 10, 10) = (3,
    // 4, 5).
    EXPECT_EQ(draw(one(encodeLoadVertices(free, 1, 0))).velocities.back(), (Float3{3, 4, 5}));
    const Float3 fine{1.25f, 2.5f, -7.125f};
    // A fine position has three floats, 12 bytes, and a vertex has 16. The vertex at 0x8210 is the
    // second one from 0x8200, so its position lies 12 bytes in. Memory is indexed by words, hence
    // the division by 4.
    std::copy(fine.begin(), fine.end(), reinterpret_cast<f32*>(&memory[(free + 64 + 12) / 4]));
    const Workload& finer = draw(one(encodeVertexPositionSource(true, 0, free + 64, 0x8200)) + List{vertices(0x8210, 1)});
    EXPECT_EQ(finer.positions.back(), fine);
}

TEST_F(Extended, PlaceTheWorldAndItsCameraElsewhere)
{
    Matrix place = identity;
    place[3] = {30, 40, 50, 1};
    std::memcpy(&memory[free / 4], &place, sizeof place);
    const Workload& workload =
        draw({vertices(0x8200, 1), encode(ExtendedGbiCommand::LoadExtViewMatrix, free), vertices(0x8200, 1)});
    // The matrix becomes the world and its inverse the view. Together they cancel out, so the
    // vertex must stay where it was on the screen.
    EXPECT_EQ(workload.worldTransforms.back(), place);
    EXPECT_EQ(workload.viewTransforms.back(), inverse(place));
    EXPECT_EQ(workload.screenPositions.back(), workload.screenPositions[0]);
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
    // Both matrices come from the same address, but only the first is loaded while the group is
    // pushed. The edit comes after both were used and still has to reach back to the first,
    // changing its rotation and nothing else.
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

// All that a stack may hold of a draw call's state.
static std::string stateOf(const Workload& workload, u32 number)
{
    std::string bytes;
    // Raw bytes are appended, so the values have to be plain data without pointers.
    const auto add = [&](const auto&... values) { (bytes.append(reinterpret_cast<const char*>(&values), sizeof values), ...); };
    // Parameters are indexed by the number of the call, but the draw call itself has to be
    // searched for among the projections of the first framebuffer pair.
    add(workload.renderParams.at(number), workload.rdpParams.at(number));
    for (const Projection& projection : workload.framebufferPairs[0].projections)
        for (const DrawCall& call : projection.drawCalls)
            if (call.callIndex == number)
                add(call.scissor.rect, call.fillColor, call.geometryMode, workload.viewports.at(projection.transformsIndex),
                    workload.viewProjTransforms[projection.transformsIndex]);
    return bytes;
}

TEST_F(Extended, KeepStatesInStacks)
{
    constexpr u32 otherViewport = free, unitMatrix = 0x8040;
    write(otherViewport, {320, 240, 511, 0, 320, 240, 511, 0});
    const struct {
        ExtendedGbiCommand push;
        DisplayListCommand kept, other;
    } cases[] = {
        {ExtendedGbiCommand::PushViewport, viewport(otherViewport), viewport(0x8100)},
        {ExtendedGbiCommand::PushScissor, {0xED000000, 0x00100100}, {0xED000000, 0x00200200}},
        {ExtendedGbiCommand::PushOtherMode, otherMode(0, 0x10), otherMode(0, 0x20)},
        {ExtendedGbiCommand::PushCombine, one_texture, no_texture},
        {ExtendedGbiCommand::PushProjectionMatrix, matrix(unitMatrix, projection | load), matrix(0x8000, projection | load)},
        {ExtendedGbiCommand::PushEnvColor, {0xFB000000, 1}, {0xFB000000, 2}},
        {ExtendedGbiCommand::PushBlendColor, {0xF9000000, 1}, {0xF9000000, 2}},
        {ExtendedGbiCommand::PushFogColor, {0xF8000000, 1}, {0xF8000000, 2}},
        {ExtendedGbiCommand::PushFillColor, {0xF7000000, 1}, {0xF7000000, 2}},
        {ExtendedGbiCommand::PushPrimColor, {0xFA000001, 1}, {0xFA000002, 2}},
        {ExtendedGbiCommand::PushGeometryMode, geometryMode(1), geometryMode(4)},
    };
    // The vertices are part of the shape because viewport and projection take effect when vertices
    // are loaded.
    const List shape{vertices(0x8200, 4), triangle(0, 1, 2)};
    for (const auto& [push, kept, other] : cases) {
        // The table lists only the push, so the enumeration must keep each pop right behind its
        // push.
        const DisplayListCommand pop = encode(ExtendedGbiCommand(u32(push) + 1));
        const std::string expected = stateOf(draw(List{kept} + shape), 0);
        // The first shape is drawn with the other state and the second with the restored one. The
        // third follows a pop from an empty stack; if that changes nothing, it joins the second
        // call, which leaves two.
        const Workload& workload = draw(List{kept, encode(push), other} + shape + List{pop} + shape + List{pop} + shape);
        EXPECT_EQ(workload.drawCallCount, 2) << u32(push) << ": the last pop has nothing to do";
        // Without this the next check would prove little, as a state that stateOf does not see
        // would look restored too.
        EXPECT_NE(stateOf(workload, 0), expected) << u32(push);
        EXPECT_EQ(stateOf(workload, 1), expected) << u32(push);
    }
}

TEST_F(Extended, TestVerticesAgainstWhatWasDrawn)
{
    const Workload& workload = draw({encode(ExtendedGbiCommand::BeginVertexDepthTest, 3), triangle(0, 1, 2), triangle(1, 2, 3),
                                     encode(ExtendedGbiCommand::EndVertexDepthTest), triangle(0, 1, 2)});
    // Only the two triangles between begin and end count, 2 * 3 = 6 indices. Begin and end are
    // calls of their own, so the four are begin, both triangles together, end and the last
    // triangle.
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
    // Quarter texels become texels: -4 / 4 = -1 and 16 / 4 = 4.
    EXPECT_EQ(workload.texcoordWrap, (Float2{-1, 4}));
    EXPECT_EQ(workload.renderParams[0].flags,
              renderRect | renderUpscale | renderLinearFiltering | renderNoNearClipping | renderSmoothShading);
    // This list asks for nothing, so the rate and the drawing in place that the last one asked for
    // must not outlive it.
    draw({});
    EXPECT_EQ(info.refreshRate, -1);
    EXPECT_FALSE(info.inPlace);
}

}
