#include "renderer/present/pictures/picture_drawer.h"

#include "renderer/draw/pipelines/raster_pipeline.h"
#include "tests/renderer/draw/stage.h"
#include "tests/renderer/record/extended_lists.h"

#include <numeric>

namespace Vantor {

TEST_F(Recorder, LetsAFrameFillTheWindow)
{
    const auto device = UntidyDriver::createDevice();
    RenderResources resources(*device, {}, false);
    const Shared<Configuration> configuration({.user = {.aspectRatio = UserConfiguration::AspectRatio::Expand,
                                                        .extAspectRatio = UserConfiguration::AspectRatio::Manual,
                                                        .extAspectTarget = 4.0 / 3}});
    const Shared<DisplaySize> display({480, 240});
    PictureDrawer drawer(resources, configuration, display);
    const auto toTheLeft = encodeSetRectAlign({0, 0}, {});
    const auto findRed = [&](bool fillsWindow) {
        QueuedWorkload queued;
        state.notes.fillsWindow = fillsWindow;
        queued.workload = std::move(record(list::fill(picture, Bits16, 320, 240, 0x00010001) +
                                           List{enableExtendedGBI, toTheLeft[0], toTheLeft[1],
                                                list::color(list::fill_color, 0xF801F801), list::fillRect(0, 0, 9, 9)}));
        drawer.begin(queued, nullptr);
        drawer.draw(queued, 1);
        const Pixels pixels =
            download(resources, drawer.renderer.images.targets.get({picture, 320, Bits16, RenderTarget::Color}));
        return std::ranges::find(pixels.colors, fromRGBA16(0xF801)) - pixels.colors.begin();
    };
    EXPECT_EQ(findRed(false), 80);
    EXPECT_EQ(findRed(true), 0);
}

TEST_F(Recorder, TellsTheProfileWhatEachPartOfAFrameTook)
{
    const auto device = UntidyDriver::createDevice();
    RenderResources resources(*device, {}, false);
    const Shared<Configuration> configuration;
    const Shared<DisplaySize> display;
    PictureDrawer drawer(resources, configuration, display);
    QueuedWorkload queued;
    queued.workload = std::move(record(list::fill(picture, Bits16, 320, 240, 0) + scene() + List{list::triangle(0, 1, 2)}));
    drawer.begin(queued, nullptr);
    gpuProfile().start();
    drawer.draw(queued, 1);
    drawer.keep(picture);

    const GpuProfile::Frames frames = gpuProfile().stop();
    ASSERT_EQ(frames.renderTimes.size(), 1);
    EXPECT_NEAR(frames.renderTimes[0], std::accumulate(frames.times.begin(), frames.times.end(), 0.0), 1e-6);
    EXPECT_EQ(frames.drawCalls, 2);
    for (const GpuWork work : {GpuWork::Uploads, GpuWork::Vertices, GpuWork::Draws, GpuWork::Resolves})
        EXPECT_GT(frames.times[std::size_t(work)], 0) << int(work);
}

// What is made on the GPU while it lives.
class Allocations {
    inline static PFN_vkCreateImage createImage;
    inline static PFN_vkCreateBuffer createBuffer;
    const Instead<PFN_vkCreateImage> images{(createImage = vkCreateImage, vkCreateImage),
                                            [](auto... given) { return ++count, createImage(given...); }};
    const Instead<PFN_vkCreateBuffer> buffers{(createBuffer = vkCreateBuffer, vkCreateBuffer),
                                              [](auto... given) { return ++count, createBuffer(given...); }};

public:
    inline static std::atomic<int> count;
};

// The camera passes a white post, in a window wider than the console's screen. A red box stands for the HUD.
TEST_F(Recorder, DrawsFourEvenStepsBetweenTwoFrames)
{
    using namespace list;
    constexpr u32 camera = free, place = free + 64;
    const auto frameAt = [&](f32 time) {
        write(camera, Matrix4::translation(-12.8f * time, 0, 0));
        write(place, Matrix4::translation(0, 64 / 15.0f * time, 0));
        QueuedWorkload queued;
        queued.gameRate = 30;
        queued.shownAddress = picture;
        queued.workload =
            std::move(record(fill(picture, Bits16, 320, 240, 0x00010001) + scene() +
                             List{matrix(camera, projection), matrix(place, load), vertices(0x8200, 4), plain_cycle, no_texture,
                                  geometryMode(shade), triangle(0, 1, 2), triangle(1, 3, 2), fill_cycle,
                                  color(fill_color, 0xF801F801), fillRect(8, 8, 15, 15)}));
        return queued;
    };
    const auto corner = [](const Pixels& pixels, u32 rgba16) {
        const auto isColor = [&](const Color& color) { return std::equal(&color[0], &color[3], fromRGBA16(rgba16).begin()); };
        const auto first = u32(std::ranges::find_if(pixels.colors, isColor) - pixels.colors.begin());
        return std::pair(first % pixels.width, first / pixels.width);
    };

    const auto device = UntidyDriver::createDevice();
    for (const uint32_t sampleCount : {1, 4}) {
        SCOPED_TRACE(sampleCount);
        state.settings.sampleCountShift = u32(std::countr_zero(sampleCount));
        RenderResources resources(*device, createMultisampling(sampleCount, true), false);
        Shared<Configuration> configuration({.user = {.aspectRatio = UserConfiguration::AspectRatio::Expand,
                                                      .refreshRate = UserConfiguration::RefreshRate::Display}});
        const Shared<DisplaySize> display({480, 240, 120});
        PictureDrawer drawer(resources, configuration, display);
        const Allocations allocations;
        QueuedWorkload previous = frameAt(0);
        EXPECT_EQ(drawer.begin(previous, nullptr), 0);
        drawer.draw(previous, 1);
        auto [left, top] = corner(download(resources, *drawer.keep(picture)), 0xFFFF);

        for (const f32 time : {1.0f, 2.0f}) {
            QueuedWorkload queued = frameAt(time);
            ASSERT_EQ(drawer.begin(queued, &previous.workload), 120);
            std::vector<std::shared_ptr<RenderTarget>> frames;
            allocations.count = 0;
            for (const f32 weight : {0.25f, 0.5f, 0.75f, 1.0f}) {
                drawer.draw(queued, weight);
                frames.push_back(drawer.keep(picture));
            }
            EXPECT_EQ(allocations.count > 0, time == 1) << "the first frames' pictures are used again";
            for (const auto& frame : frames) {
                const Pixels pixels = download(resources, *frame);
                EXPECT_EQ(corner(pixels, 0xFFFF), std::pair(left -= 4, top -= 1));
                EXPECT_EQ(corner(pixels, 0xF801), std::pair(88u, 8u));
            }
            previous = std::move(queued);
        }
        QueuedWorkload still = frameAt(2);
        EXPECT_EQ(drawer.begin(still, &previous.workload), 0) << "nothing has moved";
        configuration.change([](Configuration& changed) { changed.presentRateCap = 60; });
        QueuedWorkload capped = frameAt(3);
        EXPECT_EQ(drawer.begin(capped, &still.workload), 60);

        // Between two frames of a paused game, whose rate is the display's.
        configuration.change([](Configuration& changed) { changed.user.developerMode = true; });
        QueuedWorkload paused = frameAt(4);
        paused.gameRate = 60;
        drawer.begin(paused, &capped.workload);
        paused.isRepeated = true;
        drawer.begin(paused, nullptr);
        drawer.draw(paused, 0.5f);
        EXPECT_EQ(corner(download(resources, *drawer.keep(picture)), 0xFFFF), std::pair(left - 24, top - 6));
    }
}

// Asks where vertices are in the world.
class Surveyor : public FrameWatcher {
    rhi::RenderDevice& device;

    std::vector<Float4> download(rhi::RenderBuffer& buffer, std::size_t count) const
    {
        std::vector<Float4> values(count);
        const auto copy = device.createBuffer({count * sizeof(Float4), rhi::Heap::Readback});
        RenderWorker worker(device);
        {
            const RenderWorkerScope scope(worker);
            worker.list->barrier(buffer, rhi::BufferAccess::Read, rhi::Copy);
            worker.list->copyBuffer(*copy, 0, buffer, 0, copy->size);
        }
        std::memcpy(values.data(), copy->map(), copy->size);
        return values;
    }

    u32 displayRate() const override { return 0; }
    bool wantsWorldVertices() const override { return true; }
    void noteWorkload(const Workload&, const Matches*) override {}
    void noteShown(const ShownPixels&) override {}
    void noteDrawn(const DrawnFrame& frame) override
    {
        knows = frame.world != nullptr;
        if (!knows) return;
        const std::size_t count = frame.workload.positions.size();
        positions = download(*frame.world->positions, count);
        normals = download(*frame.world->normals, count);
        velocities = download(*frame.world->velocities, count);
    }

public:
    explicit Surveyor(rhi::RenderDevice& device) : device(device) {}

    bool knows = false;
    std::vector<Float4> positions, normals, velocities;
};

// A mirrored kite rises, and its corners drift to the right. Its flat shadow lies still.
TEST_F(Recorder, TellsWhoAsksWhereVerticesAreInTheWorld)
{
    using namespace list;
    constexpr u32 place = free, ground = free + 64, kite = free + 128, shadow = free + 256;
    const auto corners = [&](u32 address, s32 right) {
        write(address,
              {right, 0, 0, 0, 0, 0, 0x3C3C, 0x00FF, right + 64, 0, 0, 0, 0, 0, 0, 0, right, 64, 0, 0, 0, 0, 0x3C00, 0});
    };
    const auto frameAt = [&](s32 time) {
        const f32 height = 4 * f32(time);
        write(place, Matrix{{{{1, 0, 0, 0}, {0, -2, 0, 0}, {0, 0, 1, 0}, {0, height, 0, 1}}}});
        write(ground, Matrix{{{{1, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 1, 0}, {0, -9, 0, 1}}}});
        corners(kite, 4 * time);
        corners(shadow, 0);
        QueuedWorkload queued;
        queued.gameRate = 60;  // the display's
        queued.shownAddress = picture;
        queued.workload =
            std::move(record(scene() + List{plain_cycle, no_texture, matrix(place, load), vertices(kite, 3), triangle(0, 1, 2),
                                            matrix(ground, load), vertices(shadow, 3), triangle(0, 1, 2)}));
        return queued;
    };

    const auto device = UntidyDriver::createDevice();
    RenderResources resources(*device, {}, false);
    const Shared<Configuration> configuration({.user = {.refreshRate = UserConfiguration::RefreshRate::Display}});
    const Shared<DisplaySize> display({320, 240, 60});
    Surveyor surveyor(*device);
    PictureDrawer drawer(resources, configuration, display, &surveyor);
    QueuedWorkload previous = frameAt(0), queued = frameAt(1);
    drawer.begin(previous, nullptr);
    drawer.draw(previous, 1);
    EXPECT_FALSE(surveyor.knows) << "there was nothing before";

    drawer.begin(queued, &previous.workload);
    for (const f32 weight : {0.5f, 1.0f}) {
        drawer.draw(queued, weight);
        ASSERT_TRUE(surveyor.knows);
        const std::size_t first = surveyor.positions.size() - 6;
        EXPECT_EQ(surveyor.positions[first + 2], (Float4{4 * weight, 4 * weight - 128, 0, 1}));
        EXPECT_EQ(surveyor.velocities[first + 2], (Float4{2, 2, 0, 0}));
        EXPECT_EQ(surveyor.positions[first + 5], (Float4{0, -9, 0, 1}));
        EXPECT_EQ(surveyor.velocities[first + 5], Float4{});

        const f32 root = std::sqrt(5.0f);
        const Float4 normals[] = {{2 / root, -1 / root, 0, 1}, {0, 0, 0, 1}, {1, 0, 0, 1}, {0, 1, 0, 1}};
        for (std::size_t vertex = 0; vertex < std::size(normals); ++vertex)
            EXPECT_THAT(surveyor.normals[first + vertex], testing::Pointwise(testing::FloatNear(1e-5f), normals[vertex]))
                << vertex;
    }
}

}
