#include "renderer/present/pictures/picture_settings.h"

#include "renderer/present/pictures/picture_output.h"
#include "tests/renderer/present/console_screen.h"

#include <gtest/gtest.h>

using namespace Vantor;
using AspectRatio = UserConfiguration::AspectRatio;
using Resolution = UserConfiguration::Resolution;

TEST(DrawSettings, FollowTheWindowAndThePlayer)
{
    constexpr float wide = 16 / 9.0f, normal = 4 / 3.0f;
    const struct {
        const char* what;
        UserConfiguration user;
        DisplaySize window;
        VI::Size shown;
        float resolution, aspect, originStrength;
    } cases[] = {
        {"three times as high", {}, {960, 720}, {320, 240}, 3, normal, 0},
        {"a line more", {}, {960, 721}, {320, 240}, 4, normal, 0},
        {"smaller than the console's", {}, {160, 100}, {320, 240}, 1, normal, 0},
        {"minimised", {}, {}, {320, 240}, 1, normal, 0},
        {"the console shows nothing", {}, {960, 720}, {}, 3, normal, 0},
        {"by hand", {.resolution = Resolution::Manual, .resolutionMultiplier = 8}, {960, 720}, {320, 240}, 8, normal, 0},
        {"as wide as the window",
         {.aspectRatio = AspectRatio::Expand, .extAspectRatio = AspectRatio::Expand},
         {1280, 720},
         {320, 240},
         3,
         wide,
         1},
        {"never narrower than the console's", {.aspectRatio = AspectRatio::Expand}, {720, 720}, {320, 240}, 3, normal, 0},
        {"no edges to go to", {.extAspectRatio = AspectRatio::Manual}, {1280, 720}, {320, 240}, 3, normal, 0},
        {"half as far to the edges",
         {.aspectRatio = AspectRatio::Expand, .extAspectRatio = AspectRatio::Manual, .extAspectTarget = 5 / 3.0},
         {1440, 720},
         {320, 240},
         3,
         2,
         0.5f},
    };
    for (const auto& [what, user, window, shown, resolution, aspect, originStrength] : cases) {
        const DrawSettings settings = computeDrawSettings(user, window, shown, 1);
        EXPECT_FLOAT_EQ(settings.resolutionScale[1], resolution) << what;
        EXPECT_FLOAT_EQ(settings.resolutionScale[0], resolution * aspect / normal) << what;
        EXPECT_FLOAT_EQ(settings.targetAspect, aspect) << what;
        EXPECT_NEAR(settings.originStrength, originStrength, 1e-5) << what;
    }

    using RefreshRate = UserConfiguration::RefreshRate;
    EXPECT_EQ(computeDisplayRate({.refreshRate = RefreshRate::Original}, 60), 0);
    EXPECT_EQ(computeDisplayRate({.refreshRate = RefreshRate::Display}, 144), 144);
    EXPECT_EQ(computeDisplayRate({.refreshRate = RefreshRate::Manual, .refreshRateTarget = 120}, 60), 60);
    EXPECT_EQ(computeDisplayRate({.refreshRate = RefreshRate::Manual, .refreshRateTarget = 120}, 0), 120);
}

TEST(PicturePlace, FitsTheWindow)
{
    VI vi = showOnScreen(0x1000);
    ASSERT_EQ(vi.resolution(), (VI::Size{320, 240}));
    const struct {
        uint32_t width, height;
        Float2 scale;
        rhi::Rect place;
    } cases[] = {{1280, 720, {1, 1}, {160, 0, 1120, 720}},
                 {1024, 1024, {1, 1}, {0, 128, 1024, 896}},
                 {1280, 720, {4, 3}, {0, 0, 1280, 720}},
                 {640, 400, {2, 2}, {53, 0, 587, 400}}};
    for (const auto& [width, height, scale, place] : cases)
        EXPECT_EQ(placePicture(vi, scale, width, height, true), place) << width << " x " << height;

    vi.right = -10;
    vi.down = 32;
    EXPECT_EQ(placePicture(vi, {4, 3}, 1280, 720, true), (rhi::Rect{-30, 96, 1250, 816})) << "ten pixels left, 32 lines down";
    vi.right = vi.down = 0;

    vi.heightLimit = 220;
    EXPECT_EQ(placePicture(vi, {1, 1}, 640, 480, true), (rhi::Rect{0, 20, 640, 460})) << "the game's own picture is less high";
    EXPECT_EQ(placePicture(vi, {1, 1}, 640, 480, false), (rhi::Rect{0, 0, 640, 480})) << "with the console's borders";
}
