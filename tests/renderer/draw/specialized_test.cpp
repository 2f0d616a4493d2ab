#include "tests/folder.h"
#include "tests/other_driver.h"
#include "tests/output_of.h"
#include "tests/renderer/draw/random_calls.h"
#include "tests/renderer/spirv/tools.h"

#include <fstream>

TEST(RasterShaders, AreValidAndSmallerThanTheirTemplatesWhateverTheState)
{
    std::mt19937 random{3};
    const auto word = [&] { return uint32_t(random()); };
    for (const RasterForm form : {RasterForm(), {.isMultisampled = true}, {.hasOneSource = true}, {true, true}}) {
        const RasterShaderSources sources(form);
        RasterModules modules;
        for (int i = 0; i < 50; ++i) {
            const RenderParams state{word(), word(), word(), word(), word()};
            ASSERT_TRUE(sources.specialize(state, modules));
            ASSERT_TRUE(isValid(modules.vertex)) << i;
            ASSERT_TRUE(isValid(modules.pixel)) << i;
        }
        ASSERT_TRUE(sources.specialize({}, modules));
        EXPECT_LT(modules.pixel.size(), findRasterTemplates(false, form).pixel.size() / 5) << "it has no textures";
    }
}

// Debian's driver for AMD's GPUs compiles for cards that aren't there.
TEST(RasterShaders, AreCompiledForPlayersGpus)
{
    if (std::system("grep -q RADV_FORCE_FAMILY /usr/lib/*/libvulkan_radeon.so"))
        GTEST_SKIP() << "this version of the driver only knows cards that are there";
    const OtherDriver amd("/usr/share/vulkan/icd.d/radeon_icd.x86_64.json:/usr/share/vulkan/icd.d/radeon_icd.json");
    setenv("RADV_FORCE_FAMILY", "navi21", true);
    rhi::RenderDevice* const device = rhi::RenderDevice::create().release();  // its end would wait for the card
    unsetenv("RADV_FORCE_FAMILY");
    ASSERT_TRUE(device) << "install the packages that packages/ lists";
    RandomCalls calls;
    for (const uint32_t sampleCount : {1, 4}) {
        ShaderLibrary library(true, true);
        ASSERT_TRUE(library.setup(*device, {sampleCount}));
        const RasterShaderCache cache(*device, library, {sampleCount});
        for (int i = 0; i < 10; ++i) {
            const RenderParams state = calls.next(0, 0).call().state;
            EXPECT_TRUE(cache.create(state) && cache.findGeneral(state));
        }
    }
}

class Specialized : public Canvas {
protected:
    using Create = std::function<RasterShaderCache::Pipeline(const RenderParams&)>;

    // Random calls side by side, also with what the console's judge doesn't know: texels from TMEM, palettes, video and noise.
    void expectSamePictures(int count, const Create& createOther)
    {
        RandomCalls randomCalls;
        std::mt19937 random{samples.sampleCount};
        for (uint8_t& byte : tmem) byte = uint8_t(random());
        std::vector<Call> calls;
        std::vector<RasterShaderCache::Pipeline> ours, others;
        for (int i = 0; i < count; ++i) {
            Call& call = calls.emplace_back(randomCalls.next(i * Cell::size, 0).call());
            call.state.flags ^= uint32_t(random()) & (renderRawTmem | renderUpscale);
            call.state.flags |= uint32_t(std::countr_zero(samples.sampleCount)) << renderSampleCountShift;
            call.state.omH ^= uint32_t(random()) & (1 << 15 | 1 << 9);
            call.state.omL ^= uint32_t(random()) & 2;
            for (judge::Tile& tile : call.tiles) {
                tile.tile.fmt = int(random() % 5);
                tile.tile.siz = int(random() % 4);
                tile.tile.stride = 32;
                if (call.state.flags & renderRawTmem) tile.gpu.flags |= tileRawTmem;
            }
            ours.push_back(cache->create(call.state));
            others.push_back(createOther(call.state));
            ASSERT_TRUE(ours.back() && others.back());
        }
        framebuffer.resolution = {float(count * Cell::size), Cell::size};
        const auto clear = [](rhi::RenderCommandList& commands) {
            commands.clearDepth(Cell::memoryDepth);
            commands.clearColor({0.25f, 0.5f, 0.75f, 1});
        };
        const std::vector<Texel> found = draw(calls, clear, ours), expected = draw(calls, clear, others);
        for (std::size_t place = 0; place < found.size(); ++place)
            ASSERT_EQ(found[place], expected[place]) << "call " << place / Cell::size % calls.size();
    }
};

// The software driver takes a tenth of a second for each new shader, which limits their number.
TEST_F(Specialized, DrawWhatTheDriversConstantsDraw)
{
    for (const uint32_t sampleCount : {1, 4}) {
        createCache(sampleCount);
        expectSamePictures(sampleCount == 1 ? 12 : 4, [&](const RenderParams& state) {
            rhi::GraphicsPipelineDesc desc = cache->describe(state);
            const auto templates = findRasterTemplates(state.flags & renderSmoothShading,
                                                       {sampleCount > 1, !device->capabilities().dualSourceBlending});
            desc.vertex = templates.vertex;
            desc.pixel = templates.pixel;
            desc.constants = {{0, state.omL}, {1, state.omH}, {2, state.ccL}, {3, state.ccH}, {4, state.flags}};
            return device->createPipeline(desc);
        });
    }
}

TEST_F(Specialized, DrawWhatTheirTextDraws)
{
    const TestFolder folder;
    const auto compile = [&](const std::string& text, const char* name) {
        const std::string path = folder.path / name;
        std::ofstream(path) << text;
        const std::string form = device->capabilities().dualSourceBlending ? "" : "-DONE_SOURCE ";
        const std::string command = "glslc --target-env=vulkan1.1 -I src/renderer/shaders/parts -o - " + form;
        const std::string bytes = output_of(command + path).str();
        std::vector<uint32_t> module(bytes.size() / 4);
        std::memcpy(module.data(), bytes.data(), bytes.size());
        return module;
    };
    expectSamePictures(3, [&](const RenderParams& state) {
        const auto texts = generateGlsl(state);
        const RasterModules modules{compile(texts.vertex, "text.vert"), compile(texts.pixel, "text.frag")};
        rhi::GraphicsPipelineDesc desc = cache->describe(state);
        desc.vertex = modules.vertex;
        desc.pixel = modules.pixel;
        return device->createPipeline(desc);
    });
}
