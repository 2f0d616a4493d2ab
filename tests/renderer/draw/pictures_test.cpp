#include "tests/renderer/draw/canvas.h"

namespace {

constexpr uint32_t size = 16;

// A texture that fills the picture, one texel for each of the console's pixels.
class Pictures : public Canvas {
protected:
    judge::Picture texture{size, size, std::vector<std::array<uint8_t, 4>>(size* size)};
    Float4 background{0, 0, 0, 1};

    void SetUp() override
    {
        Canvas::SetUp();
        framebuffer.resolution = {size, size};
        const std::vector<uint8_t> bytes = random_bytes(size * size * 4);
        std::memcpy(texture.texels.data(), bytes.data(), bytes.size());
    }

    Call fill(const judge::Picture& picture, uint32_t omL = 0)
    {
        // The second cycle of the combiner gives the texel, for colour and alpha.
        constexpr uint32_t ccL = 8 << 5 | 16, ccH = 8 << 24 | 7 << 21 | 7 << 18 | 1 << 6 | 7 << 3 | 1;
        Call call{};
        RDPTile tile{};
        tile.shifts = tile.shiftt = 1;
        tile.masks = tile.maskt = int(size);
        call.tiles = {{tile, &picture}};
        call.state = {ccL, ccH, omL, 6 << 9, renderUsesTexel0 | renderUpscale | renderHighPrecisionColor};
        const auto corner = [](float x, float y) { return ScreenVertex{{x, y, 0.5f, 1}, {x, y}, {0, 0, 0, 1}}; };
        const float end = float(size);
        for (const auto& vertex :
             {corner(0, 0), corner(end, 0), corner(0, end), corner(0, end), corner(end, 0), corner(end, end)})
            call.vertices.push_back(vertex);
        return call;
    }

    std::vector<Texel> show(const Call& call, bool usesGeneralShader = false)
    {
        std::vector<RasterShaderCache::Pipeline> pipelines;
        if (!usesGeneralShader) pipelines.push_back(cache->create(call.state));
        const auto clear = [&](rhi::RenderCommandList& commands) {
            commands.clearColor({background[0], background[1], background[2], background[3]});
            commands.clearDepth(1);
        };
        return draw({&call, 1}, clear, pipelines);
    }
};

}

// What doesn't fit a texture is read from the bytes of the console's texture memory.
TEST_F(Pictures, ComeFromTextureMemoryToo)
{
    std::ranges::copy(random_bytes(tmem.size()), tmem.begin());
    constexpr uint32_t stride = size * 2;
    for (uint32_t y = 0; y < size; ++y)
        for (uint32_t x = 0; x < size; ++x) {
            const uint32_t place = y * stride + (x * 2 ^ (y % 2 ? 4 : 0)), word = uint32_t(tmem[place] << 8 | tmem[place + 1]);
            const auto widen = [](uint32_t channel) { return uint8_t((channel & 31) << 3 | (channel & 31) >> 2); };
            texture.texels[y * size + x] = {widen(word >> 11), widen(word >> 6), widen(word >> 1), uint8_t(word % 2 * 255)};
        }
    Call call = fill(texture);
    const std::vector<Texel> expected = show(call);
    call.tiles[0].tile.siz = 2;
    call.tiles[0].tile.stride = stride;
    call.tiles[0].gpu.flags = tileRawTmem;
    call.state.flags |= renderRawTmem;
    EXPECT_EQ(show(call), expected);
}

TEST_F(Pictures, MayHaveMoreTexelsThanTheConsoles)
{
    judge::Picture fine{size * 4, size * 4, {}};
    for (uint32_t i = 0; i < size * size * 16; ++i)
        fine.texels.push_back(texture.texels[i / (size * 4) / 4 * size + i % (size * 4) / 4]);
    framebuffer.resolutionScale = {4, 4};
    Call call = fill(texture);
    const std::vector<Texel> expected = show(call);
    call.tiles[0] = {call.tiles[0].tile, &fine, {{4, 4}, {4, 4}, {}, {~0u, ~0u}, {}, 0, tileHighResolution, 0, {}}};
    EXPECT_EQ(show(call), expected);

    // Copies of framebuffers may be read with gaps, as every second byte of a pixel: here the odd columns.
    call.tiles[0].gpu.texelMask[0] = ~1u;
    call.tiles[0].gpu.texelShift[0] = 1;
    for (std::size_t i = 0; i < fine.texels.size(); i += 2) fine.texels[i] = {1, 2, 3, 4};
    EXPECT_EQ(show(call), expected);
}

// Unless they are to be drawn finer, all parts of a console pixel look the same.
TEST_F(Pictures, KeepTheConsolesResolution)
{
    framebuffer.resolutionScale = {4, 4};
    Call call = fill(texture);
    for (ScreenVertex& vertex : call.vertices) vertex.texcoord = {vertex.texcoord[0] * 1.75f, vertex.texcoord[1] * 1.75f};
    const std::vector<Texel> fine = show(call);
    call.state.flags &= ~renderUpscale;
    const std::vector<Texel> coarse = show(call);
    const auto count_inner_edges = [](const std::vector<Texel>& picture) {
        int count = 0;
        for (std::size_t i = 1; i < picture.size(); ++i) count += i % 4 != 0 && picture[i] != picture[i - 1];
        return count;
    };
    EXPECT_GT(count_inner_edges(fine), 500);
    EXPECT_EQ(count_inner_edges(coarse), 0);
    call.tiles[0].gpu.flags = tileHighResolution;
    EXPECT_EQ(show(call), fine) << "a copy of what was drawn, or a replacement, stays as fine as it is";
}

// Fences and trees: the console draws what covers one of its eight samples.
TEST_F(Pictures, KeepFaintPartsOfCutOuts)
{
    constexpr uint32_t cut_out = 0x00443048;
    for (const auto& [alpha, isDrawn] : {std::pair<uint8_t, bool>{24, false}, {48, true}, {120, true}}) {
        texture.texels.assign(size * size, {255, 255, 255, alpha});
        EXPECT_EQ(show(fill(texture, cut_out), true)[40][0] > 0, isDrawn) << int(alpha);
    }
}

// Far away, the pieces of a road are thinner than a pixel.
TEST_F(Pictures, TakeNoShadeFromOutsideTheirTriangles)
{
    createCache(4);
    constexpr float dark = 0.4f, light = 0.6f, thickness = 0.3f;
    background = {dark, dark, dark, 1};
    Call call = fill(texture);
    call.state.ccH = 8 << 24 | 7 << 21 | 7 << 18 | 4 << 6 | 7 << 3 | 4;  // only the shade
    call.state.flags |= renderSmoothShading | 2u << renderSampleCountShift;
    for (ScreenVertex& vertex : call.vertices) {
        const bool isNear = vertex.position[1] > 0;
        vertex.position[1] = 4 + vertex.position[0] / size + (isNear ? thickness : 0);
        vertex.color = {isNear ? light : dark, 0, 0, 1};
    }
    const auto [darkest, brightest] = std::ranges::minmax(show(call, true), {}, [](const Texel& texel) { return texel[0]; });
    EXPECT_GE(darkest[0] / 65535.0, dark - 0.001);
    EXPECT_GT(brightest[0] / 65535.0, dark + 0.01) << "it is drawn";
}

// The corners of a rectangle are only named. Where they lie, its draw call says.
TEST_F(Pictures, LieWhereTheirDrawCallSays)
{
    Call call = fill(texture);
    const std::vector<Texel> expected = show(call);
    call.state.flags |= renderRect;
    for (ScreenVertex& vertex : call.vertices)
        vertex.position = {vertex.position[0] > 0 ? 1.0f : -1.0f, vertex.position[1] > 0 ? -1.0f : 1.0f, 0, 1};
    EXPECT_EQ(show(call), expected);
    screenOffset = {0.5f, -0.25f};  // four pixels to the right, and two down
    const std::vector<Texel> moved = show(call);
    EXPECT_EQ(moved[2 * size + 4], expected[0]);
    EXPECT_EQ(moved[size + 4][0], 0);
}

// Some draw calls end at the near plane, others go on.
TEST_F(Pictures, AreCutAtTheNearPlane)
{
    texture.texels.assign(size * size, {255, 255, 255, 255});
    Call call = fill(texture);
    for (ScreenVertex& vertex : call.vertices) vertex.position[2] = vertex.position[0] > 0 ? 0.5f : -0.5f;
    for (const bool usesGeneralShader : {false, true}) {
        call.state.flags &= ~renderNoNearClipping;
        const std::vector<Texel> cut = show(call, usesGeneralShader);
        EXPECT_EQ(cut[size / 2 - 1][0], 0);
        EXPECT_EQ(cut[size / 2][0], 65535);
        call.state.flags |= renderNoNearClipping;
        EXPECT_EQ(show(call, usesGeneralShader)[0][0], 65535);
    }
}

// The alpha of the console's memory tells how much of a pixel is covered. What adds to it can't cover more than everything.
TEST_F(Pictures, LeaveOrFillTheCoverage)
{
    background[3] = 0.25f;
    constexpr uint32_t accumulates = 1 << 8;
    for (const bool usesGeneralShader : {false, true}) {
        EXPECT_NEAR(show(fill(texture, accumulates), usesGeneralShader)[0][3], 16384, 1);
        EXPECT_EQ(show(fill(texture), usesGeneralShader)[0][3], 65535);
    }
}

// Where light is added, no pixel gets darker than it was, or than the light.
TEST_F(Pictures, AddLight)
{
    constexpr uint32_t adds = 1 << 14 | 1 << 26 | 1 << 22 | 2 << 18;  // the colour by the fog's alpha, and all of the memory's
    background = {0.5f, 0.25f, 0, 1};
    Call call = fill(texture, adds);
    call.parameters.fogColor = {0, 0, 0, 1};
    const std::vector<Texel> lit = show(call);
    for (std::size_t i = 0; i < lit.size(); ++i)
        for (std::size_t channel = 0; channel < 3; ++channel)
            ASSERT_GE(lit[i][channel] + 400, std::max(background[channel] * 65535, texture.texels[i][channel] * 257.0f)) << i;
}

// See-through texels may show by chance, as often as their alpha says.
TEST_F(Pictures, DissolveInNoise)
{
    texture.texels.assign(size * size, {255, 255, 255, 64});
    constexpr uint32_t comparesWithNoise = 3;
    const Call call = fill(texture, comparesWithNoise);
    std::vector<Texel> last;
    for (frame.frameCount = 0; frame.frameCount < 3; ++frame.frameCount) {
        const std::vector<Texel> picture = show(call);
        EXPECT_NEAR(double(std::ranges::count(picture, 65535, [](const Texel& texel) { return texel[0]; })), 64, 30);
        EXPECT_NE(picture, last) << "it is other noise in each frame";
        last = picture;
    }
}

// The samples of a pixel that a cut-out edge covers. Decals find the surface behind them with all samples.
TEST_F(Pictures, HaveSmoothEdgesWithMoreSamples)
{
    createCache(4);
    texture.texels.assign(size * size, {255, 255, 255, 128});
    constexpr uint32_t alphaScalesCoverage = 1 << 12, decal = 1 << 4 | 3 << 10;
    Call call = fill(texture, alphaScalesCoverage);
    call.state.flags |= 2u << renderSampleCountShift;
    EXPECT_NEAR(show(call)[40][0], 32768, 300);
    call.state.omL = decal;
    EXPECT_EQ(show(call)[40][0], 0) << "there is no surface";
    for (ScreenVertex& vertex : call.vertices) vertex.position[2] = 1;
    EXPECT_EQ(show(call)[40][0], 65535);
}

// Of video each texel has its brightness, and half of the colour that it shares with the next.
TEST_F(Pictures, ShowVideo)
{
    for (std::size_t i = 0; i < texture.texels.size(); ++i) texture.texels[i] = {uint8_t(i % 2 ? 178 : 128), 100, 0, 0};
    Call call = fill(texture);
    call.state.omH = 0;
    call.tiles[0].tile.fmt = 1;
    std::ranges::copy(std::array{175, 512 - 43, 512 - 89, 222}, call.parameters.convertK);
    for (const Texel& texel : show(call)) {
        EXPECT_NEAR(texel[0] / 257.0, 100 + 50 * 1.371, 1);
        EXPECT_NEAR(texel[1] / 257.0, 100 - 50 * 0.691, 1);
        EXPECT_NEAR(texel[2] / 257.0, 100, 1);
    }
}

// It makes pixels brighter and darker alike, by less than the console's memory can tell, or only darker.
TEST_F(Pictures, GetDitherNoise)
{
    texture.texels.assign(size * size, {128, 128, 128, 255});
    const std::vector<Call> calls(3, fill(texture));
    const auto spread = [&](std::span<const RasterShaderCache::Pipeline> passes) {
        const auto nothing = [](rhi::RenderCommandList&) {};
        const std::vector<Texel> picture = draw({calls.data(), passes.size()}, nothing, passes);
        const auto [darkest, brightest] = std::ranges::minmax(picture, {}, [](const Texel& texel) { return texel[0]; });
        return std::array{darkest[0] / 257.0 - 128, brightest[0] / 257.0 - 128};
    };
    const RasterShaderCache::Pipeline both[] = {cache->create(calls[0].state), std::move(cache->ditherNoiseAdd),
                                                std::move(cache->ditherNoiseSubtract)};
    EXPECT_NEAR(spread(both)[0], -3.5, 0.2);
    EXPECT_NEAR(spread(both)[1], 3.5, 0.2);
    const RasterShaderCache::Pipeline one[] = {cache->create(calls[0].state), std::move(cache->ditherNoiseSubtractOnly)};
    EXPECT_NEAR(spread(one)[0], -7, 0.2);
    EXPECT_NEAR(spread(one)[1], 0, 0.2);
}

// What a debugger marks.
TEST_F(Pictures, CanBeTinted)
{
    texture.texels.assign(size * size, {0, 0, 0, 255});
    Call call = fill(texture);
    call.highlight = 0xFF00FF80;
    const Texel tinted = show(call)[0];
    EXPECT_NEAR(tinted[0], 32896, 2);
    EXPECT_EQ(tinted[1], 0);
}
