#include "renderer/present/picture_drawer.h"

#include "renderer/draw/raster_pipeline.h"
#include "tests/renderer/draw/stage.h"

namespace Vantor {

struct EagerMatcher : FrameMatcher {
    bool match(const Workload&) override { return true; }
};

TEST_F(Recorder, LetsAFrameFillTheWindow)
{
    const auto device = rhi::RenderDevice::create();
    RenderResources resources(*device, {}, false);
    const Shared<Configuration> configuration({.user = {.aspectRatio = UserConfiguration::AspectRatio::Expand}});
    const Shared<DisplaySize> display({480, 240});
    PictureDrawer drawer(resources, configuration, display);
    const auto toTheLeft = encodeSetRectAlign({0, 0}, {});
    const auto findRed = [&](bool fillsWindow) {
        QueuedWorkload queued;
        queued.workload = std::move(record(list::fill(picture, Bits16, 320, 240, 0x00010001) +
                                           List{enableExtendedGBI, toTheLeft[0], toTheLeft[1],
                                                list::color(list::fill_color, 0xF801F801), list::fillRect(0, 0, 9, 9)}));
        queued.fillsWindow = fillsWindow;
        drawer.begin(queued);
        drawer.draw(queued, 1, true);
        const Pixels pixels =
            download(resources, drawer.renderer.images.targets.get({picture, 320, Bits16, RenderTarget::Color}));
        return std::ranges::find(pixels.colors, fromRGBA16(0xF801)) - pixels.colors.begin();
    };
    EXPECT_EQ(findRed(false), 80);
    EXPECT_EQ(findRed(true), 0);
}

TEST_F(Recorder, DrawsFramesInBetweenApart)
{
    const List commands{list::colorImage(picture), list::fill_cycle, list::fillRect(0, 0, 319, 239)};
    const auto device = rhi::RenderDevice::create();
    for (const uint32_t sampleCount : {1, 4}) {
        RenderResources resources(*device, createMultisampling(sampleCount, true), false);
        const Shared<Configuration> configuration({.user = {.resolution = UserConfiguration::Resolution::Original,
                                                            .refreshRate = UserConfiguration::RefreshRate::Manual}});
        const Shared<DisplaySize> display;
        EagerMatcher matcher;
        PictureDrawer drawer(resources, configuration, display, &matcher);

        QueuedWorkload queued;
        queued.workload = std::move(record(commands));
        EXPECT_EQ(drawer.begin(queued), 0) << "nobody has seen the picture yet";
        EXPECT_FALSE(drawer.draw(queued, 1, true));
        drawer.renderer.images.framebuffers.get(picture)->selectedForPresent = true;
        EXPECT_EQ(drawer.begin(queued), 60);
        const bool isCopied = sampleCount > 1;
        EXPECT_EQ(bool(drawer.draw(queued, 0.5f, true)), isCopied);
        const auto frame = drawer.draw(queued, 1, false);
        ASSERT_TRUE(frame);
        EXPECT_EQ(frame->width(), 320);
        EXPECT_EQ(frame->sampleCount(), 1);
        EXPECT_NE(&drawer.renderer.images.targets.get({picture, 320, Bits16, RenderTarget::Color}), frame.get());
    }
}

}
