/*
 * Checks where things of the console's screen land in a picture that is larger and may be wider. A
 * table of rectangles goes through scaleScissor() and scaleViewport(), which have to agree on the
 * area. The WideScreen tests go one level up: they fill a small workload, let a Placer place a
 * draw call in it and look at the scale, offset and scissor that come out. Rectangles count
 * quarters of a pixel, so 1280 by 960 is a screen of 320 by 240.
 */
#include "renderer/draw/placement.h"

#include <gtest/gtest.h>

namespace Vantor {

static std::array<int32_t, 4> edges(const rhi::Rect& rect) { return {rect.left, rect.top, rect.right, rect.bottom}; }

TEST(Placement, ScalesAndSqueezesRectangles)
{
    using Edges = std::array<int32_t, 4>;
    const PictureScale twice{320, {2, 2}, 480, 0, 0}, wide{320, {3, 2}, 480, 0, 1};
    const FixedRect screen{0, 0, 1280, 960}, part{400, 0, 800, 960};
    // The wide picture has 320 * 3 = 960 columns, and the console's shape takes 640 of them, two
    // thirds.
    constexpr float squeeze = 2 / 3.0f;
    const struct {
        const char* what;
        FixedRect rect;
        PictureScale picture;
        float squeeze;
        int misalignment;
        Origins origins;
        Edges expected;
    } cases[] = {
        {"the whole screen", screen, twice, 1, 0, {}, {0, 0, 640, 480}},
        {"nothing", {8, 8, 4, 12}, twice, 1, 0, {}, {0, 0, 0, 0}},
        {"part of a pixel", {1, 1, 5, 5}, twice, 1, 0, {}, {2, 2, 4, 4}},
        {"in the middle", part, wide, squeeze, 0, {}, {360, 0, 560, 480}},
        {"at the left edge", part, wide, squeeze, 0, {0, 0}, {200, 0, 400, 480}},
        {"at the right edge", part, wide, squeeze, 0, {1024, 1024}, {520, 0, 720, 480}},
        {"stretched between both", screen, wide, squeeze, 0, {0, 1024}, {0, 0, 960, 480}},
        {"whose right edge fits", {44, 0, 84, 8}, {320, {1, 2}, 480, 0, 0}, 1, 1, {0, 1024}, {9, 0, 21, 4}},
        {"whose edges both snap", {44, 0, 88, 8}, {320, {1, 2}, 480, 0, 0}, 1, 1, {0, 1024}, {9, 0, 23, 4}},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(edges(scaleScissor(test.rect, test.picture, test.squeeze, test.misalignment, test.origins)), test.expected)
            << test.what;
        if (test.rect.isEmpty()) continue;
        const rhi::Viewport viewport =
            scaleViewport(test.rect, test.picture, test.squeeze, float(test.misalignment), test.origins);
        // The same area, once as edges and once as corner and size: 360 to 560 becomes x = 360 and
        // width = 200.
        const auto [left, top, right, bottom] = test.expected;
        EXPECT_EQ((std::array{viewport.x, viewport.y, viewport.width, viewport.height}),
                  (std::array{float(left), float(top), float(right - left), float(bottom - top)}))
            << test.what;
    }
}

// A screen of the console's shape becomes half as wide again.
class WideScreen : public testing::Test {
protected:
    Workload workload;
    FramebufferPair pair;
    Projection projection;
    const PictureScale picture{320, {3, 2}, 480, 0, 1};

    WideScreen()
    {
        workload.reset(0);
        pair.bounds = {0, 0, 1280, 960};
        projection.scissor = pair.bounds;
        // Half the size and the middle of the view, in pixels: 160 - 160 to 160 + 160 is the full
        // width of 320.
        workload.viewports.push_back({{160, 120, 0.5f}, 0, {160, 120, 0.5f}, 0});
        workload.clipRatios.push_back({1, 1, -1, -1});
        workload.viewportLeftOrigins.push_back(2048);
        workload.viewportRightOrigins.push_back(2048);
        workload.viewProjGroupIndices.push_back(0);
        // This has to lead to the viewport pushed above, because a test changes viewports.back()
        // and expects the placement to follow.
        projection.transformsIndex = 1;
        workload.renderParams.emplace_back();
    }

    Placement place(Projection::Type type, const DrawCall& call)
    {
        projection.type = type;
        // A new Placer for each call, so changes to the workload, pair or projection between two
        // calls take effect. It must know the projection before it can place a call.
        Placer placer(workload, pair, picture, 4 / 3.0f);
        placer.beginProjection(projection);
        return placer.place(call, false);
    }
};

TEST_F(WideScreen, FillsWithTheGamesWorldAndKeepsTheShapeOfTheRest)
{
    DrawCall call;
    call.scissor.rect = pair.bounds;
    call.scissor.leftOrigin = call.scissor.rightOrigin = call.rectLeftOrigin = call.rectRightOrigin = 2048;
    const Placement world = place(Projection::Perspective, call);
    EXPECT_FLOAT_EQ(world.screenScale[0], 2 / 3.0f);
    EXPECT_EQ(edges(world.scissor), (std::array{0, 0, 960, 480})) << "the camera sees more";

    // The view now covers pixels 160 - 80 to 160 + 80. Scaled and squeezed they are 160 to 480,
    // and the 160 columns at the left move them to 320 to 640. Unlike the full view, it isn't
    // widened.
    workload.viewports.back().scale[0] = 80;  // a smaller view in the middle
    const Placement view = place(Projection::Perspective, call);
    EXPECT_FLOAT_EQ(view.screenScale[0], 2 / 3.0f);
    EXPECT_EQ(edges(view.scissor), (std::array{320, 0, 640, 480}));

    // The left half of the screen lands in columns 160 to 480. That is 320 of 960, a third, with
    // its middle at 320 / 480 - 1 = -1/3. The added 1/960 is half a pixel, since 960 pixels span
    // the 2 units from -1 to 1.
    call.rect = {0, 0, 640, 960};
    const Placement half = place(Projection::Rectangle, call);
    EXPECT_FLOAT_EQ(half.screenScale[0], 1 / 3.0f);
    EXPECT_NEAR(half.screenOffset[0], -1 / 3.0f + 1 / 960.0f, 1e-6f);
    workload.renderParams.back().flags = 1 << renderSampleCountShift;
    EXPECT_FLOAT_EQ(place(Projection::Rectangle, call).screenOffset[0], -1 / 3.0f) << "edges lie between pixels";
    workload.renderParams.back().flags = 0;

    // Any narrower rectangle is squeezed to two thirds, but one as wide as the screen keeps its
    // full scale.
    call.rect = pair.bounds;
    EXPECT_EQ(place(Projection::Rectangle, call).screenScale[0], 1) << "a background covers everything";
}

// Its part of the console's shape goes from 160 to 800.
TEST_F(WideScreen, ShowsBackgroundsAsInMirrorsAtItsSides)
{
    // A column and its mirror image are equally far from the edge of the console's part: 170 and
    // 150 from 160, and 700 and 900 from 800. The area is the strip beside that edge.
    const struct {
        DrawCall::Beside side;
        float column, mirrored;
        std::array<int32_t, 4> area;
    } cases[] = {{DrawCall::Left, 170, 150, {0, 0, 160, 480}}, {DrawCall::Right, 700, 900, {800, 0, 960, 480}}};
    const auto onScreen = [](float column) { return column / 480 - 1; };
    // Positions before placement reach from -1 to 1 over the console's part alone: column 160
    // gives -2/3 * 1.5 = -1.
    const auto onConsole = [&](float column) { return onScreen(column) * 1.5f; };
    for (const auto& test : cases) {
        DrawCall call;
        call.scissor.rect = pair.bounds;
        call.scissor.leftOrigin = call.scissor.rightOrigin = 2048;
        call.beside = test.side;
        const Placement placement = place(Projection::Perspective, call);
        // A mirror needs a negative scale. With -2/3 and an offset of -4/3, the left edge at -1
        // stays at -2/3, which is column 160.
        EXPECT_NEAR(onConsole(test.column) * placement.screenScale[0] + placement.screenOffset[0], onScreen(test.mirrored),
                    1e-5f);
        EXPECT_EQ(edges(placement.scissor), test.area);
    }
}

}
