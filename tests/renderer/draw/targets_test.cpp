/*
 * Checks what lies around the drawing itself: how long render targets are kept, how large they and
 * pooled textures become, what reaches a buffer on the GPU, how the picture gets into the window,
 * and which pipeline state follows from the console's mode bits. The tests of Drawing run on a
 * device and read results back, recording into the fixture's list or worker. The others compare
 * plain values and need no GPU. Several expectations depend on the calls before them in the same
 * test, so the order of the steps matters.
 */
#include "renderer/draw/buffer_uploader.h"
#include "renderer/draw/pipelines/raster_pipeline.h"
#include "renderer/draw/targets/render_target_manager.h"
#include "tests/renderer/draw/drawing.h"

TEST(RenderTargets, AreFoundAgainForAWhile)
{
    RenderTargetManager manager;
    const RenderTargetKey color{0x1000, 320, 2, RenderTarget::Color}, depth{0x1000, 320, 2, RenderTarget::Depth};
    const RenderTargetKey other{0x2000, 320, 2, RenderTarget::Color};
    RenderTarget& target = manager.get(color);
    RenderTarget& kept = manager.get(other);
    EXPECT_EQ(&manager.get(color), &target);
    EXPECT_NE(&manager.get(depth), &target);

    // Nothing was ever made at 0x3000, and naming it has to do no harm.
    const uint32_t gone[] = {0x1000, 0x3000};
    // Serves as a mark: a target that is made anew starts with 0, so 7 proves that the old one
    // came back.
    target.misalignment = 7;
    manager.destroyUnused(gone, 1000);
    // The target has been unused since 1000. At 1127 that is 127, one short of the limit of 128,
    // so it stays.
    manager.destroyOlderThan(1127, 128);
    EXPECT_EQ(manager.get(color).misalignment, 7) << "it came back as it was";
    // The get above took the target into use again, so it has to be given up once more. This time
    // 1128 - 1000 reaches the limit of 128 and it is destroyed.
    manager.destroyUnused(gone, 1000);
    manager.destroyOlderThan(1128, 128);
    EXPECT_EQ(manager.get(color).misalignment, 0);
    EXPECT_EQ(&manager.get(other), &kept);
}

TEST(RenderTargets, HaveTheOutputsSize)
{
    const struct {
        uint32_t width, height;
        Float2 scale;
        ScaledSize expected;
    } cases[] = {
        {320, 220, {1, 1}, {320, 220, 0}},
        {320, 220, {4, 3}, {1280, 660, 2}},  // 160 more on each side, which is one more than a multiple of 3
        {320, 220, {0.001f, 0.001f}, {1, 1, 0}},
        {320, 220, {100, 100}, {16384, 16384, 0}},
    };
    for (const auto& [width, height, scale, expected] : cases) {
        const ScaledSize found = computeScaledSize(width, height, scale, 16384);
        EXPECT_EQ(std::tuple(found.width, found.height, found.misalignment),
                  std::tuple(expected.width, expected.height, expected.misalignment));
    }
    // At a scale of 1 the width would be an odd 5, so the scale rises to 1.2 and gives 6.
    EXPECT_FLOAT_EQ(evenWidthScale(5, 1, 16384) * 5, 6);
}

TEST_F(Drawing, GrowsTargetsAndSharesTextures)
{
    const RenderWorkerScope scope(*worker);
    RenderTarget target = createTarget(RenderTarget::Color);
    EXPECT_TRUE(target.resize(*worker, 320, 240));
    // Each side grows by itself and none shrinks: 320 by 240 and then 640 by 200 make 640 by 240.
    // That is why the third call has nothing to do and returns false.
    EXPECT_TRUE(target.resize(*worker, 640, 200));
    EXPECT_FALSE(target.resize(*worker, 640, 240));
    EXPECT_EQ(std::pair(target.width(), target.height()), std::pair(640u, 240u));

    RenderTarget impossible = createTarget(RenderTarget::Color);
    // A width of 1048576 is more than the device can make. The target stays empty, and clearing it
    // or copying into it has to pass without effect.
    impossible.resize(*worker, 1 << 20, 1);
    impossible.clear(*worker);
    impossible.copyTarget(*worker, *library, target);
    EXPECT_TRUE(impossible.isEmpty());

    PooledTextures* const first = pool.getTextures(*device, false, 320, 240, false);
    // The height is rounded up from 240 to 256, which lets slightly different sizes share
    // textures.
    EXPECT_EQ(std::pair(first->width, first->height), std::pair(320u, 256u));
    // 300 by 250 would fit into the first textures, but those are in use until resetUsage. The
    // next request differs in its flag and can't share them either.
    EXPECT_NE(pool.getTextures(*device, false, 300, 250, false), first);
    EXPECT_NE(pool.getTextures(*device, true, 320, 240, false), first);
    pool.resetUsage();
    EXPECT_EQ(pool.getTextures(*device, false, 300, 250, false), first);
}

TEST_F(Drawing, UploadsWhatIsNew)
{
    BufferUploader uploader;
    BufferPair pair;
    std::vector<uint32_t> values(100);
    // Takes the index of the first value that is new. The values before it count as uploaded
    // already.
    const auto upload_from = [&](uint64_t begin) {
        ASSERT_TRUE(uploader.submit(*device, {{values.data(), begin, values.size(), 4, rhi::Storage, &pair}}));
        uploader.record(*list);
        run();
    };
    for (uint32_t i = 0; i < 100; ++i) values[i] = i;
    upload_from(0);
    // The 100 values need 400 bytes. The room left over also takes the 520 bytes of 130 values, so
    // the next upload keeps the buffer and what is in it.
    EXPECT_EQ(pair.deviceBuffer->size, 768);
    values[0] = 7;  // is not new, as far as the uploader is told
    values.insert(values.end(), 30, 5);
    upload_from(100);
    // Begins at the end of the values, so nothing is new and the buffer has to stay as it is.
    upload_from(130);
    std::vector<uint32_t> found = download<uint32_t>(*pair.deviceBuffer);
    EXPECT_EQ(std::tuple(found[0], found[99], found[100], found[129]), std::tuple(0, 99, 5, 5));

    // 4000 bytes no longer fit into 768, which forces a new buffer.
    values.resize(1000, 9);
    {
        // Both are static because a lambda that is to become a plain function pointer can't
        // capture anything. The real function is fetched before it is replaced.
        static bool isFull;
        static const auto create = vkCreateBuffer;
        // The exchange clears the flag, so just one creation fails and later ones reach the real
        // function.
        const Instead full(vkCreateBuffer, PFN_vkCreateBuffer([](auto... given) {
                               return std::exchange(isFull, false) ? VK_ERROR_OUT_OF_HOST_MEMORY : create(given...);
                           }));
        isFull = true;
        EXPECT_FALSE(uploader.submit(*device, {{values.data(), 130, values.size(), 4, rhi::Storage, &pair}}));
    }
    // Starts at 130 again after the failure. The 7 that was kept from the uploader now arrives,
    // since a new buffer is filled from the first value on.
    upload_from(130);
    found = download<uint32_t>(*pair.deviceBuffer);
    EXPECT_EQ(std::tuple(found[0], found[99], found[999]), std::tuple(7, 99, 9)) << "new buffers get everything";
}

// The picture at four times its size.
TEST_F(Drawing, ShowsThePicture)
{
    using Texel = std::array<uint8_t, 4>;
    const Texel red{255, 0, 0, 255}, grey{64, 64, 64, 255};
    // Red lies at the upper left and the lower right. The first row therefore goes from red to
    // grey, and the window's last pixel is red again.
    const auto picture = upload<Texel>({red, grey, grey, red}, {2, 2, colorBufferFormat(false)});
    const auto window = device->createTexture({8, 8, device->capabilities().presentFormat, rhi::RenderTarget});
    const struct {
        const rhi::RenderPipeline& pipeline;
        const SamplerSet& samplers;
        float gamma;
        uint8_t edge, corner;  // the red just right of the middle, and at the right
    } outputs[] = {{*library->videoInterface, library->nearest, 1, 64, 64},
                   {*library->videoInterface, library->nearest, 2, 16, 16},
                   {*library->videoInterface, library->linear, 1, 136, 64},
                   {*library->videoInterfacePixelScaling, library->linear, 1, 64, 64}};
    for (const auto& [pipeline, samplers, gamma, edge, corner] : outputs) {
        const auto set = device->createDescriptorSet(videoInterfaceSet);
        set->setTexture(bindSource, *picture);
        set->setSampler(bindOutputSampler, samplers.border());
        list->barrier(*window, rhi::TextureLayout::ColorWrite, rhi::Graphics);
        list->setFramebuffer({window.get()});
        list->setViewport({0, 0, 8, 8});
        list->setScissor({0, 0, 8, 8});
        list->setPipeline(pipeline);
        list->setDescriptorSet(0, *set);
        list->setPushConstants(VideoInterfaceCB{{0, 0}, {2, 2}, {2, 2}, gamma});
        // One triangle covers the whole viewport, and no vertex buffer is needed.
        list->draw(3);
        const std::vector<Texel> shown = download<Texel>(*window);
        // The window's format has red as the third byte of a pixel, where the uploaded picture has
        // it first.
        constexpr std::size_t redOfWindow = 2;
        EXPECT_EQ(shown[0][redOfWindow], 255);
        EXPECT_NEAR(shown[4][redOfWindow], edge, 1);
        EXPECT_NEAR(shown[7][redOfWindow], corner, 1);
        EXPECT_EQ(shown[63][redOfWindow], 255);
    }
}

TEST(RasterPipelines, FollowTheConsolesModes)
{
    constexpr uint32_t two = 1 << 20, copy = 2 << 20, fill = 3 << 20, forced = 1 << 14, compare = 1 << 4, update = 1 << 5;
    // The blender multiplies each of its two inputs by a weight. An input that reads the picture
    // needs no blending if its weight is zero, which the two masks of 3 choose.
    constexpr uint32_t readsFirst = 1u << 30, readsSecond = 1 << 28, zeroFirst = 3 << 26, zeroSecond = 3 << 24;
    const struct {
        uint32_t omH, omL;
        bool blends, tests, writes;
        rhi::Compare depth;
    } cases[] = {
        {0, 0, false, false, false, rhi::Compare::Always},
        {0, compare | update, false, true, true, rhi::Compare::Less},
        {0, compare | 3 << 10, false, false, false, rhi::Compare::Always},
        {0, compare | update | 3 << 10, false, false, false, rhi::Compare::Always},
        {copy, compare | update | readsFirst, false, false, false, rhi::Compare::Always},
        {fill, readsFirst | forced, false, false, false, rhi::Compare::Always},
        {0, readsFirst, true, false, false, rhi::Compare::Always},
        {0, readsFirst | forced | zeroFirst, false, false, false, rhi::Compare::Always},
        {0, readsFirst | forced, true, false, false, rhi::Compare::Always},
        {0, 1 << 22 | forced, true, false, false, rhi::Compare::Always},
        {0, 1 << 22 | 3 << 18 | forced, false, false, false, rhi::Compare::Always},
        {two, readsSecond, true, false, false, rhi::Compare::Always},
        {two, readsSecond | zeroSecond | forced, false, false, false, rhi::Compare::Always},
        {two, readsFirst, true, false, false, rhi::Compare::Always},
    };
    // Blending follows from the inputs that count in the cycle type, and copy and fill modes turn
    // it off. Depth needs its own bits, and with both bits of 3 << 10 set the pipeline neither
    // tests nor writes it.
    for (const auto& [omH, omL, blends, tests, writes, depth] : cases) {
        const rhi::GraphicsPipelineDesc desc = createRasterPipelineDesc({0, 0, omL, omH, renderCulling});
        EXPECT_EQ(std::tuple(desc.blend.on, desc.depthTest, desc.depthWrite, desc.depthCompare),
                  std::tuple(blends, tests, writes, depth))
            << std::hex << omH << ' ' << omL;
        // All cases ask for culling, but copy mode goes without.
        EXPECT_EQ(desc.cull, omH == copy ? rhi::Cull::None : rhi::Cull::Front);
    }
    // Bit 8 alone turns blending on just to add up alpha, and the rest of the description keeps
    // its defaults.
    const rhi::BlendDesc coverage = createRasterPipelineDesc({0, 0, 1 << 8, 0, 0}).blend;
    EXPECT_EQ(coverage, (rhi::BlendDesc{.on = true, .dstAlpha = rhi::Blend::One}));

    // Without support for sample positions, or with a single sample, the plain description has to
    // come out.
    EXPECT_EQ(createMultisampling(4, false), rhi::Multisampling());
    EXPECT_EQ(createMultisampling(1, true), rhi::Multisampling());
}

// Where all GPUs have them by themselves, in parts of a pixel from its corner.
TEST(Antialiasing, SpreadsItsSamplesOverThePixel)
{
    const std::vector<std::pair<float, float>> standard[] = {
        {{0.75f, 0.75f}, {0.25f, 0.25f}},
        {{0.375f, 0.125f}, {0.875f, 0.375f}, {0.125f, 0.625f}, {0.625f, 0.875f}},
        {{0.5625f, 0.3125f},
         {0.4375f, 0.6875f},
         {0.8125f, 0.5625f},
         {0.3125f, 0.1875f},
         {0.1875f, 0.8125f},
         {0.0625f, 0.4375f},
         {0.6875f, 0.9375f},
         {0.9375f, 0.0625f}},
    };
    for (const auto& positions : standard) {
        const rhi::SampleLocations given(createMultisampling(uint32_t(positions.size()), true));
        // The order counts as well as the positions. All of them are sixteenths, which floats hold
        // exactly, so they can be compared without a tolerance.
        for (std::size_t i = 0; i < positions.size(); ++i)
            EXPECT_EQ(std::pair(given.info.pSampleLocations[i].x, given.info.pSampleLocations[i].y), positions[i])
                << positions.size() << " samples, " << i;
    }
}
