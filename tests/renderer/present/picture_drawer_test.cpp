#include "renderer/present/picture_drawer.h"

#include "renderer/draw/raster_pipeline.h"
#include "tests/renderer/record/recorder.h"

namespace Vantor {

struct EagerMatcher : FrameMatcher {
    bool match(const Workload&) override { return true; }
};

TEST_F(Recorder, DrawsFramesInBetweenApart)
{
    const List commands{list::colorImage(picture), list::fill_cycle, list::fillRect(0, 0, 319, 239)};
    const auto device = rhi::RenderDevice::create();
    for (const uint32_t sampleCount : {1, 4}) {
        RenderResources resources(*device, createMultisampling(sampleCount, true), false);
        const Shared<UserConfiguration> user(
            {.resolution = UserConfiguration::Resolution::Original, .refreshRate = UserConfiguration::RefreshRate::Manual});
        const Shared<DisplaySize> display;
        EagerMatcher matcher;
        PictureDrawer drawer(resources, user, display, &matcher);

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
