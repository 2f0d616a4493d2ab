/*
 * Checks the parts of the inspector that connect a recorded workload with the window: the free
 * camera, the draw calls under a click, the place of a scene, the call behind a warning, and the
 * tint of a background. The tests record small display lists and look at them through a window
 * twice as wide as the screen, in which flat things are centred and scenes reach the sides. Clicks
 * are in window pixels, so a flat thing lies 160 columns further right than in its picture. The
 * last test stands apart and sorts blender modes by what a GPU can do.
 */
#include "renderer/present/pictures/picture_output.h"
#include "renderer/record/rdp/blender_analysis.h"
#include "renderer/tools/inspector/view/scene_view.h"
#include "renderer/tools/inspector/view/tints.h"
#include "tests/renderer/draw/stage.h"
#include "tests/renderer/present/console_screen.h"
#include "tests/renderer/record/recorder.h"

#include <numbers>

namespace Vantor {

class Debugger : public Recorder {
protected:
    // Makes w equal to -z, so the camera looks along -z and x / w shrinks with distance. The near
    // plane lies at a distance of 1, and there is no far one.
    static constexpr Matrix perspective{{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, -1}, {0, 0, -2, 0}}}};

    // Twice as wide as the console's screen.
    static PictureInWindow wideWindow()
    {
        // The window is as high as the screen, so the scale is 1 and picture column 10 lies at
        // window column 170.
        const UserConfiguration user{.aspectRatio = UserConfiguration::AspectRatio::Expand};
        const VI vi = showOnScreen(picture);
        const DrawSettings settings = computeDrawSettings(user, {640, 240}, vi.resolution(), 1);
        return {vi, placePicture(vi, settings.resolutionScale, 640, 240, true), settings, 16384};
    }

    // The draw calls under a click.
    std::vector<u32> pick(const Workload& workload, f32 x, f32 y, const std::optional<Matrix>& movement = {})
    {
        std::vector<u32> calls;
        // The nearest call comes first, and the tests rely on this order. Each place is looked up
        // in the workload that it was picked from.
        for (const CallPlace& place : pickDrawCalls(workload, wideWindow(), {x, y}, movement))
            calls.push_back(findCall(workload, place)->callIndex);
        return calls;
    }
};

TEST_F(Debugger, FliesFromTheGamesCamera)
{
    constexpr f32 near = 10, far = 5000, fov = std::numbers::pi_v<f32> / 3;
    Workload workload;
    workload.reset(0);
    workload.addFramebufferPair({}, 0);
    workload.pair().addProjection(1, Projection::Perspective);
    workload.viewTransforms.push_back(Matrix4::translation(1, 2, 3));
    Matrix lens = identity;
    lens[0][0] = lens[1][1] = 1 / std::tan(fov / 2);
    // The usual projection for row vectors: near and far stand only in these two rows, so the
    // camera has to work them out from there.
    lens[2] = {0, 0, (near + far) / (near - far), -1};
    lens[3] = {0, 0, 2 * near * far / (near - far), 0};
    workload.projTransforms.push_back(lens);

    FreeCamera camera;
    camera.copyFrom(workload);
    EXPECT_NEAR(camera.nearPlane, near, 1e-3);
    // The far plane depends on how far lens[2][2], about -1.004, is from -1. Little of an f32's
    // precision is left in that difference, hence the wider tolerance.
    EXPECT_NEAR(camera.farPlane, far, 1);
    EXPECT_NEAR(camera.fieldOfView, fov, 1e-5);

    camera.drag(FreeCamera::Drag::Look, {0.1f, 0.2f});
    EXPECT_LT(Matrix4::sumAbsDifference(inverse(camera.viewInverse), camera.view), 1e-4f);
    // The last row of the inverse is the camera's position, the opposite of the view's translation
    // by 1, 2, 3.
    EXPECT_EQ(camera.viewInverse[3], (Float4{-1, -2, -3, 1})) << "it stays where it is";
    camera.view = identity;
    camera.drag(FreeCamera::Drag::Pan, {1, 0.5f});
    // A fifth of the depth from near to far is (5000 - 10) / 5 = 998. The drag goes over the whole
    // width but half the height, which gives 499 with the sign turned, as window rows count
    // downwards.
    EXPECT_NEAR(camera.view[3][0], 998, 0.5) << "a fifth of what it sees, for the whole window";
    EXPECT_NEAR(camera.view[3][1], -499, 0.5);
}

// What is drawn flat stays in the middle, and a scene shows more.
TEST_F(Debugger, PicksWhatLiesUnderAClick)
{
    // The calls are 0 for the fill, 1 for the triangle, and 2 and 3 for the rectangles. Rectangles
    // are in quarter pixels, so these cover columns 0 to 64 and 32 to 96, and window column 200 is
    // picture column 40, in both of them.
    const Workload& workload = record(scene() + list::fill(picture, Bits16, 320, 240, 0) +
                                      List{list::otherMode(0x000CF0, 0x0F0A4000), list::no_texture, list::triangle(0, 1, 2)} +
                                      list::texRect(0, 0, 256, 256) + list::texRect(128, 0, 384, 256));
    using testing::ElementsAre;
    EXPECT_THAT(pick(workload, 10, 200), ElementsAre(0)) << "the background alone";
    EXPECT_THAT(pick(workload, 170, 10), ElementsAre(2, 0));
    EXPECT_THAT(pick(workload, 200, 10), ElementsAre(3, 2, 0)) << "the later the nearer";
    EXPECT_THAT(pick(workload, 245, 170), ElementsAre(1, 0)) << "in the triangle";
    // Picture column 235 in row 70 is still within the box around the triangle, so this fails if
    // only boxes are compared.
    EXPECT_THAT(pick(workload, 395, 70), ElementsAre(0)) << "beside it";
    EXPECT_THAT(pick(workload, 700, 10), ElementsAre()) << "beside the window";

    const Workload& filled = record(scene() + list::fill(picture, Bits16, 320, 240, 0) + List{list::triangle(0, 1, 2)});
    EXPECT_THAT(pick(filled, 245, 170), ElementsAre(1, 0)) << "in a triangle of the fill cycle";
    EXPECT_THAT(pick(filled, 395, 70), ElementsAre(0)) << "beside that";
}

TEST_F(Debugger, PicksTrianglesThatTheRasteriserGotAsTheyAre)
{
    const auto fixed = [](f64 value) { return u32(s32(value * 0x10000)); };
    // From row 20 to 180: the long edge stands at 40, the corner at its right lies at 200 in row 100.
    const List commands{list::colorImage(picture),
                        list::scissor(320, 240),
                        list::plain_cycle,
                        list::no_texture,
                        {0xC8000000 | 180 * 4, 100 * 4 << 16 | 20 * 4},
                        {fixed(200), 0},
                        {fixed(40), 0},
                        {0, 0},
                        list::full_sync};
    write(free, commands);
    state.runRDPCommands(free, free + u32(std::span(commands).size_bytes()));
    // Row 100 is where the triangle is widest, from 40 to 200: column 60 is inside and 210 just
    // beyond the corner.
    EXPECT_EQ(pick(workloads.back(), 160 + 60, 100).size(), 1);
    EXPECT_EQ(pick(workloads.back(), 160 + 210, 100).size(), 0);
}

// As the road in front of a car.
TEST_F(Debugger, PicksGroundThatReachesBehindTheCamera)
{
    constexpr u32 lens = free, corners = free + 64;
    write(lens, perspective);
    // A square of ground one unit below the camera. Corners 0 and 1 lie 100 ahead, 2 and 3 lie 100
    // behind.
    write(corners, {-100, -1, -100, 0, 0, 0, -1, -1, 100,  -1, -100, 0, 0, 0, -1, -1,
                    100,  -1, 100,  0, 0, 0, -1, -1, -100, -1, 100,  0, 0, 0, -1, -1});
    // Row 180 is half way from the horizon to the bottom and shows ground 2 units ahead. There
    // column 340 is 0.25 to the right and column 100 is 2.75 to the left. The triangles share the
    // diagonal x = z, so the first covers 340 and the second 100.
    const struct {
        const char* behind;
        DisplayListCommand triangle;
        f32 covered, beside;
    } cases[] = {{"one corner", list::triangle(0, 1, 2), 340, 100}, {"two corners", list::triangle(0, 2, 3), 100, 340}};
    for (const auto& [behind, triangle, covered, beside] : cases) {
        const Workload& workload =
            record(scene() + List{list::plain_cycle, list::no_texture, list::matrix(lens, list::projection | list::load),
                                  list::vertices(corners, 4), triangle});
        EXPECT_EQ(pick(workload, covered, 180).size(), 1) << behind;
        EXPECT_EQ(pick(workload, beside, 180).size(), 0) << behind;
        for (const f32 x : {covered, beside}) EXPECT_EQ(pick(workload, x, 60).size(), 0) << behind << ", in the sky";
    }
}

// The upper left one of four, in the middle of which the camera sees the middle of a small triangle.
TEST_F(Debugger, FindsTheSceneInItsPartOfASplitScreen)
{
    constexpr u32 lens = free, corners = free + 64, quarter = free + 128;
    write(lens, perspective);
    // Viewports are in quarter pixels: a half size of 80 by 60 around the point 80, 60 is the
    // upper left quarter of the screen.
    write(quarter, {320, 240, 511, 0, 320, 240, 511, 0});
    // The corners average to 0, 0, so the middle of the triangle is on the camera's axis. At a
    // distance of 100 it reaches 6 / 100 * 80 = 4.8 pixels to each side, and a click 12 pixels
    // away misses it.
    write(corners, {-6, -6, -100, 0, 0, 0, -1, -1, 6, -6, -100, 0, 0, 0, -1, -1, 0, 12, -100, 0, 0, 0, -1, -1});
    const Workload& workload =
        record(scene() + list::fill(picture, Bits16, 320, 240, 0) +
               List{list::plain_cycle, list::no_texture, list::scissor(160, 120), list::viewport(quarter),
                    list::matrix(lens, list::projection | list::load), list::vertices(corners, 3), list::triangle(0, 1, 2)});
    const std::optional<SceneView> scene = findScene(workload, wideWindow(), {});
    ASSERT_TRUE(scene);
    const auto [x, y, z, w] = transform({0, 0, -100}, scene->toWindow);
    EXPECT_EQ(pick(workload, x / w, y / w).size(), 2);
    EXPECT_EQ(pick(workload, x / w + 12, y / w).size(), 1);
    const auto& [left, top, right, bottom] = scene->area;
    EXPECT_NEAR(f32(left + right) / 2, x / w, 1) << "it lies in the middle";
    EXPECT_NEAR(f32(top + bottom) / 2, y / w, 1);
    EXPECT_LE(bottom, 121);

    const Matrix movement = Matrix4::translation(20, 0, 0);
    const auto flown = findScene(workload, wideWindow(), movement);
    ASSERT_TRUE(flown);
    // Moving sideways leaves the depth as it was, so the w from before still fits. 20 units at a
    // distance of 100 make 16 pixels, more than the 12 that missed.
    const f32 moved = transform({0, 0, -100}, flown->toWindow)[0] / w;
    EXPECT_GT(moved, x / w + 12);
    EXPECT_EQ(pick(workload, moved, y / w, movement).size(), 2) << "it is where the free camera sees it";
}

// Solid things behind it in its list are drawn before it.
TEST_F(Debugger, FindsTheCallThatAWarningIsAbout)
{
    constexpr u32 odd_blender = 0x005A4810, solid = 0x0F0A4030;
    state.settings.developerMode = true;
    state.settings.enhancement.seeThroughSortDepth = 1;
    constexpr u32 lens = free, nested = free + 64;
    write(lens, perspective);
    // The triangle with the odd blender comes first in the list and the solid one after it, so
    // sorting swaps them.
    write(nested, {list::otherMode(0x000CF0, odd_blender), list::triangle(0, 1, 2), list::otherMode(0x000CF0, solid),
                   list::triangle(1, 2, 3), list::end});
    const Workload& workload = record(scene() + List{list::matrix(lens, list::projection | list::load),
                                                     list::vertices(0x8200, 4), list::no_texture, list::call(nested)});
    ASSERT_EQ(workload.warnings.size(), 1);
    const auto found = findWarned(workload, workload.warnings[0]);
    ASSERT_TRUE(found);
    // Compares the blender mode and not an index, because sorting changes which index the call
    // has.
    EXPECT_EQ(findCall(workload, found->place)->otherMode.low, odd_blender);
}

TEST_F(Debugger, MarksABackgroundWithItsMirroredSides)
{
    constexpr u32 image = free, background = 0x9000;
    useMicrocode("RSP Gfx ucode S2DEX  2.07\n");
    write(background, {0, 320 * 4, 0, 320 * 4, 0, 240 * 4, 0, 240 * 4, image >> 16, image & 0xFFFF, 0, RGBA << 8 | Bits16, 0, 0,
                       1024, 6 * 4, 0, 0});
    state.notes = {.sides = FrameNotes::Sides::Mirrored};
    // A copy, as tint writes its colour into the draw calls.
    Workload workload = record(
        List{
            list::colorImage(picture), list::one_texture, list::otherMode(0x200000, 0), {0xED000000, 320 * 4 << 12 | 240 * 4}} +
        list::texRect(0, 0, 64, 64) + List{{0x0A000000, background}} + list::texRect(64, 0, 128, 64));
    ASSERT_EQ(workload.callRanges.size(), 1);
    tint(workload, workload.callRanges[0], hovered_tint);
    const std::vector<DrawCall>& calls = workload.framebufferPairs[0].projections[0].drawCalls;
    // Two calls are the rectangles before and after the background. What exceeds them and the
    // range's own count are the mirrored sides, which the range doesn't count but the tint has to
    // reach.
    EXPECT_GT(calls.size(), workload.callRanges[0].callCount + 2) << "the sides";
    for (const DrawCall& call : calls)
        EXPECT_EQ(call.highlightColor != 0, &call != &calls.front() && &call != &calls.back()) << call.callIndex;
}

TEST(BlenderAnalysis, TellsWhatAGpuCanFollow)
{
    constexpr u32 forces_blend = 0x4000, two_cycles = 1 << 20;
    // The second colour input takes bits 22 and 23 for the first cycle and 20 and 21 for the
    // second, and 1 is the framebuffer. So 0x0050 reads it in both cycles, where the second needs
    // the result of the first, while 0xC810 reads it only in the second.
    const struct {
        const char* what;
        OtherMode mode;
        u32 computed;
        bool isSimple;
        u32 approximation;
    } cases[] = {
        {"one cycle that blends by coverage alone", {0x00500000, 0}, 0, true, 0},
        {"a see-through surface", {0x00500000 | forces_blend, 0}, 1, true, 0},
        {"one that adds to the framebuffer", {0x005A0000 | forces_blend, 0}, 1, false, 0},
        {"both cycles blend with the framebuffer", {0x00500000 | forces_blend, two_cycles}, 2, false, 1},
        {"the same with fog", {0xC4500000 | forces_blend, two_cycles}, 2, false, 2},
        {"fog, then the framebuffer", {0xC8100000 | forces_blend, two_cycles}, 2, true, 0},
        {"a copy", {forces_blend, 2 << 20}, 0, true, 0},
    };
    for (const auto& [what, mode, computed, isSimple, approximation] : cases) {
        const BlenderAnalysis analysis = analyzeBlender(mode);
        EXPECT_EQ(analysis.cyclesComputed, computed) << what;
        EXPECT_EQ(analysis.isSimple, isSimple) << what;
        EXPECT_EQ(analysis.approximation, approximation) << what;
    }
}

}
