/*
 * Checks how the inspector's debug drawing turns primitives into draw lists. Between beginFrame
 * and endFrame each primitive takes the layer, sorting, matrix, colour, alpha and size that are on
 * top of their stacks. What lies outside the view is left out, and the lists can be read once the
 * frame has ended. Keys are handled by beginFrame, which compares them with those of the frame
 * before.
 */
#include "renderer/tools/inspector/view/debug_drawing.h"

#include <gtest/gtest.h>

namespace Vantor {

// All corners of a primitive share one point, so its distance is the same whichever corner the
// sorting looks at.
static void addAt(Debug3D& drawing, Debug3D::Primitive primitive, std::initializer_list<f32> distances)
{
    for (const f32 z : distances) drawing.add(primitive, std::vector(Debug3D::cornersOf(primitive), Float3{0, 0, z}));
}

// The layer of each list, its kind of primitives, and how far each of its vertices is away.
static std::string describe(const Debug3D& drawing)
{
    std::string text;
    for (const auto& [layer, primitive, vertices] : drawing.drawLists) {
        // The kind of primitive is used as an index into the letters: triangles are t, lines l and
        // points p.
        text += std::to_string(layer) + "tlp"[primitive];
        for (std::size_t i = 0; i < vertices.size(); i += Debug3D::cornersOf(primitive))
            text += std::to_string(int(vertices[i].position[2]));
        text += ' ';
    }
    return text;
}

TEST(DebugDrawing, DrawsTheFarthestFirstWhereThatIsWanted)
{
    Debug3D drawing;
    drawing.sorting.push(true);
    drawing.beginFrame();
    addAt(drawing, Debug3D::Triangles, {1, 3, 2, 3});
    drawing.endFrame();
    EXPECT_EQ(describe(drawing), "0t3321 ");

    drawing.beginFrame();
    addAt(drawing, Debug3D::Points, {5, 2, 7});
    addAt(drawing, Debug3D::Lines, {4, 6, 5});
    drawing.sorting.pop();
    addAt(drawing, Debug3D::Points, {1, 9});
    drawing.endFrame();
    // What is added after the pop keeps its order and comes first. The rest goes from 7 down to 2,
    // with a new list wherever points and lines alternate.
    EXPECT_EQ(describe(drawing), "0p19 0p7 0l65 0p5 0l4 0p2 ");

    drawing.beginFrame();
    drawing.endFrame();
    EXPECT_EQ(describe(drawing), "");
}

TEST(DebugDrawing, DrawsTheLayersThatWereNamedFirstFirst)
{
    Debug3D drawing;
    drawing.beginFrame();
    for (const u32 layer : {5, 0, 5}) {
        drawing.pushLayerId(layer);
        addAt(drawing, Debug3D::Points, {f32(layer)});
        drawing.write({}, std::to_string(layer));
    }
    // Layer 0 is on top again after the pop, so the point at 1 joins the one at 0.
    drawing.popLayerId();
    addAt(drawing, Debug3D::Points, {1});
    drawing.endFrame();
    EXPECT_EQ(describe(drawing), "0p01 5p55 ");
    ASSERT_EQ(drawing.textDrawLists.size(), 2);
    EXPECT_EQ(drawing.textDrawLists[1].texts[1].words, "5");
}

TEST(DebugDrawing, LeavesOutWhatNobodySees)
{
    Debug3D drawing;
    // Together the planes keep z from 3 to 6, which leaves the point at 4. Without the first plane
    // the point at 2 returns. The line from 5 to 9 stays because one end is inside.
    drawing.view.planes[0] = {0, 0, 1, -3};
    drawing.view.planes[4] = {0, 0, -1, 6};
    for (const bool excludesFirst : {false, true}) {
        drawing.view.excludesFirstPlane = excludesFirst;
        drawing.beginFrame();
        addAt(drawing, Debug3D::Points, {2, 4, 7, INFINITY});
        drawing.add(Debug3D::Lines, std::array{Float3{0, 0, 5}, Float3{0, 0, 9}});
        drawing.endFrame();
        EXPECT_EQ(describe(drawing), excludesFirst ? "0l5 0p24 " : "0l5 0p4 ");
    }
}

TEST(DebugDrawing, GivesVerticesWhatIsOnTheStacks)
{
    Debug3D drawing;
    drawing.beginFrame();
    drawing.colors.push(0x204060FF);
    drawing.alphas.push(0.2f);
    drawing.sizes.push(3);
    drawing.matrices.push(Matrix4::translation(0, 0, 4));
    addAt(drawing, Debug3D::Points, {1});
    drawing.endFrame();
    const Debug3D::Vertex& vertex = drawing.drawLists.at(0).vertices[0];
    // The alpha on the stack scales that of the colour: 0xFF * 0.2 = 51 = 0x33.
    EXPECT_EQ(vertex.color, 0x20406033);
    EXPECT_EQ(vertex.size, 3);
    EXPECT_EQ(vertex.position, (Float3{0, 0, 5}));
}

TEST(DebugDrawing, TakesEachKeyOnce)
{
    Debug3D drawing;
    const auto press = [&](std::initializer_list<Debug3D::Action> actions) {
        drawing.keys = {};
        for (const Debug3D::Action action : actions) drawing.keys[action] = true;
        // Set to something other than 0 before each frame, so that a reset can be seen.
        drawing.manipulation.interaction.ids = {1, 2};
        drawing.beginFrame();
        const bool isReset = drawing.manipulation.interaction.ids[0] == 0;
        return std::tuple(drawing.manipulation.mode, drawing.manipulation.isLocal, isReset);
    };
    // Of two modes pressed at once the lower one wins. A key acts only in the frame in which it
    // goes down, so the second mode, still held below, changes nothing there.
    EXPECT_EQ(press({Debug3D::SecondMode, Debug3D::ThirdMode}), std::tuple(1, false, true));
    EXPECT_EQ(press({Debug3D::SecondMode, Debug3D::ChangeSpace}), std::tuple(1, true, true));
    EXPECT_EQ(press({Debug3D::ChangeSpace, Debug3D::Select}), std::tuple(1, true, false)) << "it is held";
    EXPECT_EQ(press({Debug3D::ThirdMode}), std::tuple(2, true, true));
    EXPECT_EQ(press({Debug3D::FirstMode, Debug3D::SecondMode}), std::tuple(0, true, true));
}

}
